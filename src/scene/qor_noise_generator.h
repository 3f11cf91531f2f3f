// A named noise, which disturbs the waves of solid textures. It is made of several layers, each finer and
// weaker than the one before, in a space that may be stretched unevenly.
#pragma once

#include "scene/point_lanes.h"
#include "scene/uni_node.h"

namespace qorin {

// The layers.
struct HarmonicNoise {
    int count = 1;             // 1 to 10
    float frequencyFactor = 2; // 1 to 10
    float decay = 0.5f;        // 0.001 to 1

    Lanes valuesAt(const PointLanes& points) const;
};

// Stretches space about its origin by a factor that changes from place to place.
struct Modulator3D {
    float range = 1;     // the largest factor over the smallest one: 1 to a million
    float frequency = 1; // 0.001 to 1000

    bool isEnabled() const { return range >= 1.001f; }
    PointLanes stretched(const PointLanes& points) const;
};

class QorNoiseGenerator : public UniNode {
public:
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    int getHarmonicCount() const { return harmonics_.count; }
    float getHarmonicsFrequencyFactor() const { return harmonics_.frequencyFactor; }
    float getHarmonicsDecay() const { return harmonics_.decay; }
    float getFMRange() const { return modulator_.range; }
    float getFMFrequency() const { return modulator_.frequency; }

    // Rounded, since files hold it as a real number.
    void setHarmonicCount(float count);
    void setHarmonicsFrequencyFactor(float factor);
    void setHarmonicsDecay(float decay);
    void setFMRange(float range);
    void setFMFrequency(float frequency);

    // From 0 to 1.
    Lanes valuesAt(const PointLanes& points) const;

private:
    HarmonicNoise harmonics_;
    Modulator3D modulator_;
};

} // namespace qorin
