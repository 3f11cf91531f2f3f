// A texture that is computed for each point of space, as if a thing were cut out of a block of wood or
// marble. It is the sum of waves, which a noise may disturb; a material's colour map turns that into colours.
//
//     WaveSTC& rings = wood.addComponent();
//     rings.setParameterizer(findKind(parameterizers(), "PerpZ"));
//     rings.setTurbulence(&noise);
#pragma once

#include "scene/parameterizer.h"
#include "scene/uni_node.h"
#include "scene/waveform.h"

namespace qorin {

class QorNoiseGenerator;
class QorSolidTexture;

// One wave of a solid texture.
class WaveSTC : public Node {
public:
    explicit WaveSTC(QorSolidTexture& texture);

    float getAmplitude() const { return values_.amplitude; }
    const Parameterizer& getParameterizer() const { return *values_.parameterizer; }
    const WaveformGenerator& getWaveform() const { return *values_.waveform; }
    float getFrequency() const { return values_.frequency; }
    float getPhase() const { return values_.phase; }
    void setAmplitude(float amplitude);
    void setParameterizer(const Parameterizer& parameterizer);
    void setWaveform(const WaveformGenerator& waveform);
    void setFrequency(float frequency);
    void setPhase(float phase);

    // The noise that is added to the parameter. Without one the wave is regular.
    QorNoiseGenerator* getTurbulence() const;
    float getTurbulenceAmplitude() const { return values_.turbulenceAmplitude; }
    const Vect3& getTurbulenceFrequencies() const { return values_.turbulenceFrequencies; }
    void setTurbulence(QorNoiseGenerator* generator);
    void setTurbulenceAmplitude(float amplitude);
    void setTurbulenceFrequencies(const Vect3& frequencies);

    // From 0 to the amplitude; noise that stands alone may go higher.
    Lanes valuesAt(const PointLanes& points) const;

private:
    friend class QorSolidTexture;

    struct Values {
        float amplitude = 1; // 0 to 1
        const Parameterizer* parameterizer = &parameterizers().front();
        const WaveformGenerator* waveform = &waveforms().front();
        float frequency = 1;                  // 0.001 to 1000 periods for each unit of the parameter
        float phase = 0;                      // -0.5 to 0.5 periods, towards higher parameters
        float turbulenceAmplitude = 1;        // 0 to 100
        Vect3 turbulenceFrequencies{1, 1, 1}; // 0.001 to 1000
    };

    QorSolidTexture& texture_;
    Values values_;
    NodeRef<QorNoiseGenerator> turbulence_;
};

class QorSolidTexture : public UniNode {
public:
    QorSolidTexture() = default;
    QorSolidTexture& operator=(const QorSolidTexture& source);

    void visitReferences(const LinkVisitor& visit) override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    const List<WaveSTC>& getComponents() const { return components_; }
    WaveSTC& addComponent();
    void removeComponent(WaveSTC& component);

    // The component that a statement means when it names none.
    WaveSTC* getCurrentComponent() const { return currentComponent_; }
    void setCurrentComponent(WaveSTC* component) { set(currentComponent_, component); }

    // Makes the amplitudes add up to 1. When all are 0 they stay so.
    void normalizeAmplitudes();

    // Computes one value for each point, whose coordinates are given in three arrays. Answers false, and
    // leaves the values as they are, when there is no component: the surface has its diffuse colour then.
    [[nodiscard]] bool evaluate(const float* x, const float* y, const float* z,
                                std::span<float> values) const;

private:
    friend class WaveSTC;

    List<WaveSTC> components_;
    WaveSTC* currentComponent_ = nullptr;
};

} // namespace qorin
