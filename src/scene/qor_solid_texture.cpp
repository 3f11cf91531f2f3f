#include "scene/qor_solid_texture.h"

#include "scene/qor_noise_generator.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr Range Frequencies{0.001f, 1000};

// The first values of an array; lanes without one are 0.
Lanes lanesFrom(const float* values, std::size_t count)
{
    Lanes lanes{};
    if (count == LaneCount) // a copy of known length is only a few instructions
        std::copy_n(values, LaneCount, lanes.begin());
    else
        std::copy_n(values, count, lanes.begin());
    return lanes;
}

} // namespace

WaveSTC::WaveSTC(QorSolidTexture& texture) : Node("WaveSTC"), texture_(texture), turbulence_(texture) {}

void WaveSTC::setAmplitude(float amplitude) { texture_.set(values_.amplitude, Range{0, 1}.clamp(amplitude)); }

void WaveSTC::setParameterizer(const Parameterizer& parameterizer)
{
    texture_.set(values_.parameterizer, &parameterizer);
}

void WaveSTC::setWaveform(const WaveformGenerator& waveform) { texture_.set(values_.waveform, &waveform); }

void WaveSTC::setFrequency(float frequency) { texture_.set(values_.frequency, Frequencies.clamp(frequency)); }

void WaveSTC::setPhase(float phase) { texture_.set(values_.phase, Range{-0.5f, 0.5f}.clamp(phase)); }

void WaveSTC::setTurbulenceAmplitude(float amplitude)
{
    texture_.set(values_.turbulenceAmplitude, Range{0, 100}.clamp(amplitude));
}

void WaveSTC::setTurbulenceFrequencies(const Vect3& frequencies)
{
    texture_.set(values_.turbulenceFrequencies, clampEach(frequencies, Frequencies));
}

QorNoiseGenerator* WaveSTC::getTurbulence() const { return turbulence_; }

void WaveSTC::setTurbulence(QorNoiseGenerator* generator) { texture_.set(turbulence_, generator); }

Lanes WaveSTC::valuesAt(const PointLanes& points) const
{
    const bool isWave = !values_.parameterizer->isNull();
    Lanes result{};
    if (isWave)
        result = values_.parameterizer->parameters(points);
    if (turbulence_) {
        const Lanes noise = turbulence_->valuesAt(points * values_.turbulenceFrequencies);
        for (std::size_t lane = 0; lane < LaneCount; ++lane)
            result[lane] += values_.turbulenceAmplitude * noise[lane];
    }
    if (isWave) {
        for (float& value : result)
            value = value * values_.frequency - values_.phase;
        result = values_.waveform->heights(result);
    }
    return result * values_.amplitude;
}

QorSolidTexture& QorSolidTexture::operator=(const QorSolidTexture& source)
{
    if (&source == this)
        return *this;
    components_.clear();
    currentComponent_ = nullptr;
    for (const WaveSTC& component : source.components_) {
        WaveSTC& copy = components_.addTail(std::make_unique<WaveSTC>(*this));
        copy.values_ = component.values_;
        copy.turbulence_ = component.turbulence_;
    }
    return *this;
}

void QorSolidTexture::visitReferences(const LinkVisitor& visit)
{
    for (WaveSTC& component : components_)
        visit(component.turbulence_);
}

UniListBase& QorSolidTexture::listIn(QorUniverse& universe) const { return universe.solidTextures; }

WaveSTC& QorSolidTexture::addComponent()
{
    WaveSTC& component = components_.addTail(std::make_unique<WaveSTC>(*this));
    touch();
    return component;
}

void QorSolidTexture::removeComponent(WaveSTC& component)
{
    if (currentComponent_ == &component)
        currentComponent_ = nullptr;
    components_.remove(component);
    touch();
}

void QorSolidTexture::normalizeAmplitudes()
{
    float sum = 0;
    for (const WaveSTC& component : components_)
        sum += component.values_.amplitude;
    if (sum < 1e-6f)
        return;
    for (WaveSTC& component : components_)
        component.setAmplitude(component.values_.amplitude / sum);
}

bool QorSolidTexture::evaluate(const float* x, const float* y, const float* z, std::span<float> values) const
{
    if (components_.isEmpty())
        return false;
    for (std::size_t first = 0; first < values.size(); first += LaneCount) {
        const std::size_t count = std::min(LaneCount, values.size() - first);
        const PointLanes points{lanesFrom(x + first, count), lanesFrom(y + first, count),
                                lanesFrom(z + first, count)};
        Lanes sum{};
        for (const WaveSTC& component : components_) {
            const Lanes addends = component.valuesAt(points);
            for (std::size_t lane = 0; lane < LaneCount; ++lane)
                sum[lane] += addends[lane];
        }
        std::copy_n(sum.begin(), count, values.data() + first);
    }
    return true;
}

} // namespace qorin
