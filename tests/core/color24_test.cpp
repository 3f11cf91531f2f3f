#include "core/color24.h"
#include "core/color_space.h"

#include <gtest/gtest.h>

#include <cmath>

namespace qorin {
namespace {

TEST(Color24, EveryByteSurvivesTheWayThroughRealComponents)
{
    for (int i = 0; i < 256; ++i)
        EXPECT_EQ(unitToByte(byteToUnit[static_cast<std::size_t>(i)]), i);
    EXPECT_EQ(Color24::fromFloats({1.2f, 0.5f, -0.1f}), Color24::rgb(255, 128, 0));
    EXPECT_EQ(Color24::fromFloats({std::nanf(""), 0, 1}), Color24::rgb(0, 0, 255));
}

TEST(Color24, HoldsBlueFirstButNamesRedFirst)
{
    const Color24 orange = Color24::rgb(255, 128, 1);
    EXPECT_EQ(orange.blue, 1);
    EXPECT_EQ(orange.toFloats(), (Vect3{1, 128 / 255.0f, 1 / 255.0f}));
    EXPECT_EQ(orange.toColorRef(), 0x000180FFu);
    EXPECT_EQ(Color24::fromColorRef(0x000180FF), orange);
}

TEST(Color24, BlendsByWeight)
{
    const Color24 a = Color24::rgb(200, 100, 0), b = Color24::rgb(0, 100, 255);
    EXPECT_EQ(blendColorLinear(a, b, 1), a);
    EXPECT_EQ(blendColorLinear(a, b, 0), b);
    EXPECT_EQ(blendColorLinear(a, b, 0.25f), Color24::rgb(50, 100, 191));
}

TEST(ColorSpace, LeadsThereAndBack)
{
    EXPECT_TRUE(vectorsNear(Vect3{1, 1, 1} * rgbToYiq, {1, 0, 0}, 1e-6f)); // white is brightness alone
    EXPECT_TRUE(matricesNear(rgbToYiq * yiqToRgb, {}, 1e-6f));
    EXPECT_EQ(luminanceWeights, (Vect3{0.3f, 0.59f, 0.11f}));
}

} // namespace
} // namespace qorin
