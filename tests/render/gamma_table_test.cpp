#include "render/gamma_table.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(GammaTable, CodesLightWithGammaBrightnessAndGain)
{
    const struct {
        float gamma, scale, gain;
        unsigned light; // of 4095
        int byte;
    } cases[] = {
        {1, 1, 1, 0, 0},         {1, 1, 1, 2048, 128}, {1, 1, 1, 4095, 255},
        {2, 1, 1, 1024, 128}, // the root of a quarter
        {1, 2, 1, 1024, 128},    {1, 2, 1, 3000, 255}, {1, 0, 1, 4095, 0},
        {1, 1, 0.5f, 4095, 128}, {1, 1, 0, 4095, 0},
    };
    for (const auto& c : cases) {
        GammaTable tones;
        tones.setGamma(c.gamma);
        tones.setScale(c.scale);
        tones.setGain(c.gain);
        EXPECT_EQ(tones.bytes()[c.light], c.byte)
            << c.gamma << ' ' << c.scale << ' ' << c.gain << ' ' << c.light;
    }
}

TEST(GammaTable, AnExposureChangesTheLightAndNotTheBytes)
{
    GammaTable tones;
    EXPECT_EQ(buildExposureTable(0.5f, tones)[200], 100);
    EXPECT_EQ(buildExposureTable(2, tones)[200], 255);
    tones.setGamma(2);
    tones.setScale(0.1f);
    for (std::size_t i = 0; i < 256; ++i)
        EXPECT_EQ(buildExposureTable(1, tones)[i], i);
    EXPECT_EQ(buildExposureTable(0.25f, tones)[200], 100); // a quarter of the light, half the root
}

} // namespace
} // namespace qorin
