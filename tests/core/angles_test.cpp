#include "core/angles.h"

#include <gtest/gtest.h>

#include <limits>

namespace qorin {
namespace {

TEST(Angles, WrapIntoOneTurn)
{
    EXPECT_FLOAT_EQ(wrapAngle(-0.5f), TwoPi - 0.5f);
    EXPECT_FLOAT_EQ(wrapAngle(7), 7 - TwoPi);
    for (const float angle : {-TwoPi, 1e6f, -1e30f, std::numeric_limits<float>::max()}) {
        EXPECT_GE(wrapAngle(angle), 0) << angle;
        EXPECT_LE(wrapAngle(angle), TwoPi) << angle;
        EXPECT_FALSE(std::signbit(wrapAngle(angle))) << angle;
    }
}

TEST(Angles, TheShorterWayMayCrossZero)
{
    const struct {
        float from, to, turn;
    } cases[] = {{0.1f, 6.2f, -0.1831853f}, {6.2f, 0.1f, 0.1831853f}, {1, 2, 1}, {2, 1, -1}, {0, Pi, -Pi}};
    for (const auto& c : cases)
        EXPECT_NEAR(angleDifference(c.from, c.to), c.turn, 1e-6f) << c.from << " to " << c.to;
}

TEST(Angles, ArcsRunCounterClockwiseAndHoldTheirEnds)
{
    const struct {
        float from, to, angle;
        bool within;
    } cases[] = {
        {1, 2, 1.5f, true}, {1, 2, 1, true},  {1, 2, 2, true},  {1, 2, 3, false},
        {6, 1, 0, true},    {6, 1, 2, false}, {6, 1, 5, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(angleWithin(c.from, c.to, c.angle), c.within) << c.from << ' ' << c.to << ' ' << c.angle;
}

TEST(Angles, SnapToEighthsOfATurn)
{
    EXPECT_EQ(snapAngle45(89.97f), 90);
    EXPECT_EQ(snapAngle45(89.9f), 89.9f);
    EXPECT_EQ(snapAngle45(-45.02f), -45);
}

TEST(Angles, TrigonometryAnswersBeyondItsDomain)
{
    EXPECT_FLOAT_EQ(clampedAsin(1.0001f), Pi / 2);
    EXPECT_FLOAT_EQ(clampedAcos(-1.0001f), Pi);
    EXPECT_FLOAT_EQ(safeTangent(Pi / 4), 1);
    EXPECT_TRUE(std::isfinite(safeTangent(Pi / 2)));
}

} // namespace
} // namespace qorin
