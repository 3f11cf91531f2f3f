#include "scene/qor_material.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

namespace qorin {
namespace {

TEST(Parameterizer, MeasuresPoints)
{
    const PointLanes points{{1, 3, -2}, {-2, 4, 3}, {3, 7, 6}};
    const struct {
        const char* name;
        float values[3];
    } cases[] = {
        {"ParaX", {1, 3, -2}},
        {"paray", {-2, 4, 3}},
        {"ParaZ", {3, 7, 6}},
        {"PerpX", {std::sqrt(13.0f), std::sqrt(65.0f), std::sqrt(45.0f)}},
        {"PerpY", {std::sqrt(10.0f), std::sqrt(58.0f), std::sqrt(40.0f)}},
        {"PerpZ", {std::sqrt(5.0f), 5, std::sqrt(13.0f)}},
        {"FromOrg", {std::sqrt(14.0f), std::sqrt(74.0f), 7}},
        {"Nonsense", {1, 3, -2}},
    };
    for (const auto& each : cases) {
        const Lanes parameters = findKind(parameterizers(), each.name).parameters(points);
        for (std::size_t i = 0; i < 3; ++i)
            EXPECT_EQ(parameters[i], each.values[i]) << each.name << ' ' << i;
        EXPECT_EQ(parameters[3], 0) << each.name; // on every axis at once
    }
}

TEST(Waveform, RepeatsBetweenZeroAndOne)
{
    constexpr Lanes Positions{0, 0.25f, 0.5f, 0.75f, 1, -0.25f, 0.875f, -8.5f};
    const float slope = (1 - std::sqrt(0.5f)) / 2;
    const struct {
        const char* name;
        Lanes heights;
    } cases[] = {
        {"Sinus", {0, 0.5f, 1, 0.5f, 0, 0.5f, slope, 1}},
        {"Triangle", {0, 0.5f, 1, 0.5f, 0, 0.5f, 0.25f, 1}},
        {"square", {0, 0, 1, 1, 0, 1, 0, 1}},
        {"IncrRamp", {0, 0.25f, 0.5f, 0.75f, 0, 0.75f, 0.875f, 0.5f}},
        {"DecrRamp", {1, 0.75f, 0.5f, 0.25f, 1, 0.25f, 0.125f, 0.5f}},
        {"", {0, 0.5f, 1, 0.5f, 0, 0.5f, slope, 1}},
    };
    for (const auto& each : cases) {
        const auto heightsAt = findKind(waveforms(), each.name).heights;
        const Lanes heights = heightsAt(Positions);
        for (std::size_t i = 0; i < LaneCount; ++i)
            EXPECT_NEAR(heights[i], each.heights[i], 1e-6f) << each.name << " at " << Positions[i];

        constexpr float Infinity = std::numeric_limits<float>::infinity();
        for (const float height : heightsAt({-1e-10f, 1e9f, -1e30f, Infinity, -Infinity, std::nanf("")}))
            EXPECT_TRUE(height >= 0 && height <= 1) << each.name << ' ' << height;
    }
}

class SolidTextureTest : public testing::Test {
protected:
    float valueAt(const Vect3& point) const
    {
        float value = -1;
        EXPECT_TRUE(texture.evaluate(&point.x, &point.y, &point.z, {&value, 1}));
        return value;
    }

    static constexpr Vect3 Somewhere{1.25f, 2.5f, 3.75f};

    QorUniverse universe;
    QorSolidTexture& texture = universe.solidTextures.add("Wood");
    QorNoiseGenerator& noise = universe.noiseGenerators.add("Noise");
};

TEST_F(SolidTextureTest, AddsUpItsComponents)
{
    std::array<float, 20> x, none{}, values{};
    std::iota(x.begin(), x.end(), -9.0f);
    const std::span<float> allButTheLast{values.data(), 19};
    EXPECT_FALSE(texture.evaluate(x.data(), none.data(), none.data(), allButTheLast));

    for (const float amplitude : {0.5f, 0.25f}) {
        WaveSTC& component = texture.addComponent();
        component.setWaveform(findKind(waveforms(), "IncrRamp"));
        component.setFrequency(1.0f / 64);
        component.setAmplitude(amplitude);
    }
    texture.getComponents().getLast()->setPhase(0.5f);
    ASSERT_TRUE(texture.evaluate(x.data(), none.data(), none.data(), allButTheLast));
    for (std::size_t i = 0; i < allButTheLast.size(); ++i) {
        const float part = x[i] / 64;
        EXPECT_FLOAT_EQ(values[i], 0.5f * (part < 0 ? part + 1 : part) + 0.25f * (part + 0.5f)) << x[i];
    }
    EXPECT_EQ(values.back(), 0);
}

// The values come from the same source as those of the noise.
TEST_F(SolidTextureTest, NoiseDisturbsTheWaveOrStandsAlone)
{
    WaveSTC& component = texture.addComponent();
    component.setParameterizer(findKind(parameterizers(), "PerpZ"));
    component.setWaveform(findKind(waveforms(), "Triangle"));
    component.setFrequency(0.5f);
    component.setPhase(0.25f);
    component.setAmplitude(0.8f);
    component.setTurbulenceAmplitude(2);
    component.setTurbulenceFrequencies({2, 0.5f, 1});
    const float regular = valueAt(Somewhere);
    component.setTurbulence(&noise);
    EXPECT_NEAR(valueAt(Somewhere), 0.484129f, 1e-5f);

    component.setParameterizer(findKind(parameterizers(), "None"));
    EXPECT_NEAR(valueAt(Somewhere), 0.549877f * 2 * 0.8f, 1e-5f);
    universe.noiseGenerators.removeNode(noise);
    EXPECT_EQ(valueAt(Somewhere), 0);
    component.setParameterizer(findKind(parameterizers(), "PerpZ"));
    EXPECT_EQ(valueAt(Somewhere), regular);
}

TEST_F(SolidTextureTest, ValuesOfComponentsStayInTheirRanges)
{
    WaveSTC& component = texture.addComponent();
    const struct {
        void (WaveSTC::*set)(float);
        float (WaveSTC::*get)() const;
        float lowest, highest;
    } properties[] = {
        {&WaveSTC::setAmplitude, &WaveSTC::getAmplitude, 0, 1},
        {&WaveSTC::setFrequency, &WaveSTC::getFrequency, 0.001f, 1000},
        {&WaveSTC::setPhase, &WaveSTC::getPhase, -0.5f, 0.5f},
        {&WaveSTC::setTurbulenceAmplitude, &WaveSTC::getTurbulenceAmplitude, 0, 100},
    };
    for (const auto& [set, get, lowest, highest] : properties) {
        std::invoke(set, component, 5000);
        EXPECT_EQ(std::invoke(get, component), highest);
        const auto id = texture.getChangeId();
        std::invoke(set, component, highest);
        EXPECT_EQ(texture.getChangeId(), id);
        std::invoke(set, component, -0.0f);
        EXPECT_FALSE(std::signbit(std::invoke(get, component)));
        EXPECT_NE(texture.getChangeId(), id);
        for (const float tooLow : {-5000.0f, std::nanf("")}) {
            std::invoke(set, component, tooLow);
            EXPECT_EQ(std::invoke(get, component), lowest);
        }
    }
    component.setTurbulenceFrequencies({0, 5, 5000});
    EXPECT_EQ(component.getTurbulenceFrequencies(), Vect3({0.001f, 5, 1000}));
}

TEST_F(SolidTextureTest, NormalizedAmplitudesAddUpToOne)
{
    for (const float amplitude : {0.0f, 0.0f})
        texture.addComponent().setAmplitude(amplitude);
    WaveSTC &first = *texture.getComponents().getFirst(), &last = *texture.getComponents().getLast();
    texture.normalizeAmplitudes();
    EXPECT_EQ(first.getAmplitude(), 0);
    first.setAmplitude(0.6f);
    last.setAmplitude(0.2f);
    texture.normalizeAmplitudes();
    EXPECT_FLOAT_EQ(first.getAmplitude(), 0.75f);
    EXPECT_FLOAT_EQ(last.getAmplitude(), 0.25f);
}

TEST_F(SolidTextureTest, CopiesStandOnTheirOwn)
{
    WaveSTC& component = texture.addComponent();
    component.setAmplitude(0.5f);
    component.setTurbulence(&noise);
    texture.setCurrentComponent(&component);

    QorUniverse other;
    auto& copy = static_cast<QorSolidTexture&>(texture.copyInto(other));
    texture.removeComponent(component);
    EXPECT_EQ(texture.getCurrentComponent(), nullptr);
    EXPECT_EQ(noise.remove(), UniNode::Removed);

    ASSERT_EQ(copy.getComponents().count(), 1u);
    WaveSTC& copied = *copy.getComponents().getFirst();
    EXPECT_EQ(copied.getAmplitude(), 0.5f);
    EXPECT_EQ(copied.getTurbulence(), other.noiseGenerators.getFirst());
    ASSERT_NE(copied.getTurbulence(), nullptr);

    const auto id = copy.getChangeId();
    copied.setAmplitude(1);
    EXPECT_NE(copy.getChangeId(), id);
}

TEST_F(SolidTextureTest, AChangeOfNoiseReachesTheMaterial)
{
    texture.addComponent().setTurbulence(&noise);
    QorMaterial& material = universe.materials.add("Oak");
    material.setSolidTexture(&texture);
    const auto id = material.getChangeId();
    noise.setHarmonicCount(3);
    EXPECT_NE(material.getChangeId(), id);
}

} // namespace
} // namespace qorin
