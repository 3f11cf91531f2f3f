#include "scene/qor_noise_generator.h"

#include "core/rounding.h"
#include "scene/perlin_noise.h"
#include "scene/qor_universe.h"

namespace qorin {

Lanes HarmonicNoise::valuesAt(const PointLanes& points) const
{
    Lanes sum{};
    float weights = 0, weight = 1, frequency = 1;
    for (int i = 0; i < count; ++i) {
        if (weight < 0.01f && frequency > 1000)
            break; // too weak and too fine to be seen
        const Lanes noise = perlinNoise(points * Vect3{frequency, frequency, frequency});
        for (std::size_t lane = 0; lane < LaneCount; ++lane)
            sum[lane] += weight * noise[lane];
        weights += weight;
        weight *= decay;
        frequency *= frequencyFactor;
    }
    for (float& value : sum)
        value /= weights;
    return sum;
}

PointLanes Modulator3D::stretched(const PointLanes& points) const
{
    const float largest = std::sqrt(range), smallest = 1 / largest;
    const Lanes noise = perlinNoise(points * Vect3{frequency, frequency, frequency});
    PointLanes result;
    for (std::size_t lane = 0; lane < LaneCount; ++lane) {
        const float factor = smallest + noise[lane] * (largest - smallest);
        result.x[lane] = points.x[lane] * factor;
        result.y[lane] = points.y[lane] * factor;
        result.z[lane] = points.z[lane] * factor;
    }
    return result;
}

UniListBase& QorNoiseGenerator::listIn(QorUniverse& universe) const { return universe.noiseGenerators; }

void QorNoiseGenerator::setHarmonicCount(float count)
{
    set(harmonics_.count, roundHalfUp(Range{1, 10}.clamp(count)));
}

void QorNoiseGenerator::setHarmonicsFrequencyFactor(float factor)
{
    set(harmonics_.frequencyFactor, Range{1, 10}.clamp(factor));
}

void QorNoiseGenerator::setHarmonicsDecay(float decay)
{
    set(harmonics_.decay, Range{0.001f, 1}.clamp(decay));
}

void QorNoiseGenerator::setFMRange(float range) { set(modulator_.range, Range{1, 1e6f}.clamp(range)); }

void QorNoiseGenerator::setFMFrequency(float frequency)
{
    set(modulator_.frequency, Range{0.001f, 1000}.clamp(frequency));
}

Lanes QorNoiseGenerator::valuesAt(const PointLanes& points) const
{
    return harmonics_.valuesAt(modulator_.isEnabled() ? modulator_.stretched(points) : points);
}

} // namespace qorin
