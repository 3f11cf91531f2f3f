#include "scene/perlin_noise.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

namespace qorin {
namespace {

constexpr float Infinity = std::numeric_limits<float>::infinity();

PointLanes eightTimes(const Vect3& point)
{
    PointLanes points;
    points.x.fill(point.x);
    points.y.fill(point.y);
    points.z.fill(point.z);
    return points;
}

float noiseAt(const Vect3& point) { return perlinNoise(eightTimes(point))[0]; }

// Worked out apart from this code, in double precision. Other values would change how stored scenes look.
TEST(PerlinNoise, IsTheOneOfStoredScenes)
{
    EXPECT_NEAR(noiseAt({0.5f, 0.5f, 0.5f}), 0.381380f, 1e-5f);
    EXPECT_NEAR(noiseAt({1.25f, 2.5f, 3.75f}), 0.588446f, 1e-5f);
    EXPECT_NEAR(noiseAt({-0.25f, -7.5f, 100.125f}), 0.568845f, 1e-5f);
    EXPECT_NEAR(noiseAt({-0.5f, 0.25f, 0.75f}), 0.113034f, 1e-5f);
    EXPECT_EQ(noiseAt({3, -2, 9}), 0.5f);
}

TEST(PerlinNoise, RepeatsHoweverFarAway)
{
    const float value = noiseAt({2, 0.25f, 0.75f});
    for (const float x : {4098.0f, -4094.0f, 0x1p24f + 2, -0x1p24f + 2})
        EXPECT_EQ(noiseAt({x, 0.25f, 0.75f}), value) << x;
    for (const float x : {0x1p35f, -0x1p100f, Infinity, -Infinity, std::nanf("")})
        EXPECT_EQ(noiseAt({x, 0.25f, 0.75f}), noiseAt({0, 0.25f, 0.75f})) << x;
}

class NoiseGeneratorTest : public testing::Test {
protected:
    float valueAt(const Vect3& point) const { return generator.valuesAt(eightTimes(point))[0]; }

    QorUniverse universe;
    QorNoiseGenerator& generator = universe.noiseGenerators.add("Noise");
};

TEST_F(NoiseGeneratorTest, AddsWeakerAndFinerHarmonics)
{
    const struct {
        float count, frequencyFactor, decay, value;
    } cases[] = {
        {1, 2, 0.5f, 0.588446f},  {2, 2, 0.5f, 0.438224f},   {3, 3, 0.25f, 0.536029f},
        {3, 10, 0.1f, 0.558764f}, {10, 10, 0.1f, 0.558711f}, // only four of the ten could be seen
    };
    for (const auto& each : cases) {
        generator.setHarmonicCount(each.count);
        generator.setHarmonicsFrequencyFactor(each.frequencyFactor);
        generator.setHarmonicsDecay(each.decay);
        EXPECT_NEAR(valueAt({1.25f, 2.5f, 3.75f}), each.value, 1e-5f) << each.count << ' ' << each.decay;
    }
}

TEST_F(NoiseGeneratorTest, ModulationStretchesSpace)
{
    generator.setFMFrequency(0.5f);
    EXPECT_NEAR(valueAt({1.25f, 2.5f, 3.75f}), 0.588446f, 1e-5f);
    generator.setFMRange(4);
    EXPECT_NEAR(valueAt({1.25f, 2.5f, 3.75f}), 0.463708f, 1e-5f);
}

TEST_F(NoiseGeneratorTest, ValuesStayInTheirRanges)
{
    using Generator = QorNoiseGenerator;
    const struct {
        void (Generator::*set)(float);
        float (Generator::*get)() const;
        float lowest, highest;
    } properties[] = {
        {&Generator::setHarmonicsFrequencyFactor, &Generator::getHarmonicsFrequencyFactor, 1, 10},
        {&Generator::setHarmonicsDecay, &Generator::getHarmonicsDecay, 0.001f, 1},
        {&Generator::setFMRange, &Generator::getFMRange, 1, 1e6f},
        {&Generator::setFMFrequency, &Generator::getFMFrequency, 0.001f, 1000},
    };
    for (const auto& [set, get, lowest, highest] : properties) {
        std::invoke(set, generator, Infinity);
        EXPECT_EQ(std::invoke(get, generator), highest);
        const auto id = generator.getChangeId();
        std::invoke(set, generator, highest);
        EXPECT_EQ(generator.getChangeId(), id);
        for (const float tooLow : {0.0f, -Infinity, std::nanf("")}) {
            std::invoke(set, generator, tooLow);
            EXPECT_EQ(std::invoke(get, generator), lowest);
        }
        EXPECT_NE(generator.getChangeId(), id);
    }
}

TEST_F(NoiseGeneratorTest, HarmonicsAreCountedInWholeNumbers)
{
    const struct {
        float count;
        int stored;
    } cases[] = {{2.5f, 3}, {2.49f, 2}, {0.4f, 1}, {-7, 1}, {99, 10}, {std::nanf(""), 1}};
    for (const auto& each : cases) {
        generator.setHarmonicCount(each.count);
        EXPECT_EQ(generator.getHarmonicCount(), each.stored) << each.count;
    }
}

} // namespace
} // namespace qorin
