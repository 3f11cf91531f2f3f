#include "core/rounding.h"

#include <gtest/gtest.h>

#include <cmath>

namespace qorin {
namespace {

TEST(Rounding, HalvesGoUpAndExtremesStopAtALimit)
{
    const struct {
        double value;
        int rounded;
    } cases[] = {
        {0.5, 1},
        {-0.5, 0},
        {2.5, 3},
        {-2.5, -2},
        {-2.6, -3},
        {2.4999998f, 2},
        {0.49999997f, 0},
        {0.49999999999999994, 0},
        {8388609, 8388609},
        {3e9, 2147483632},
        {-INFINITY, -2147483632},
        {NAN, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(roundHalfUp(c.value), c.rounded) << c.value;
    EXPECT_EQ(roundToInt16(1e6), 32767);
    EXPECT_EQ(roundToInt16(-4e4), -32768);
    EXPECT_EQ(roundToInt(5e9), 1000000000);
    EXPECT_EQ(roundToByte(-3), 0);
    EXPECT_EQ(roundToByte(300), 255);
}

TEST(Rounding, GoesUpToAMultiple)
{
    EXPECT_EQ(roundUpToMultiple(0, 4), 0);
    EXPECT_EQ(roundUpToMultiple(9, 4), 12);
    EXPECT_EQ(roundUpToMultiple(12, 4), 12);
    EXPECT_EQ(roundUpToMultiple(9, 0), 9);
}

TEST(Rounding, ALogarithmIsAlwaysFinite)
{
    EXPECT_EQ(safeLog2(8), 3);
    EXPECT_EQ(safeLog2(0), -1e20f);
    EXPECT_EQ(safeLog2(-1), -1e20f);
}

} // namespace
} // namespace qorin
