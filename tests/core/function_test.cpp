#include "core/angles.h"
#include "core/function.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(FunctionTable, FollowsItsFunctionAndKeepsTheValuesOfItsEnds)
{
    const auto wave = [](float x) { return std::cos(x); };
    const FunctionTable table(wave, 500, {0, TwoPi});
    for (int i = 0; i < 63; ++i)
        EXPECT_NEAR(table(0.1f * i), wave(0.1f * i), 1e-4f) << i;

    const FunctionTable line([](float x) { return 3 * x; }, 2, {1, 2});
    const struct {
        float x, value;
    } cases[] = {{1, 3}, {1.5f, 4.5f}, {2, 6}, {-100, 3}, {100, 6}, {std::nanf(""), 3}};
    for (const auto& c : cases)
        EXPECT_EQ(line(c.x), c.value) << c.x;
}

TEST(SolveFunction, FindsTheArgumentOfRisingAndFallingFunctions)
{
    const auto square = [](float x) { return x * x; };
    const auto fall = [](float x) { return 1 - x; };
    EXPECT_NEAR(solveFunction(square, 0.25f, 1e-4f, {0, 1}), 0.5f, 1e-4f);
    EXPECT_NEAR(solveFunction(fall, 0.25f, 1e-4f, {0, 1}), 0.75f, 1e-4f);
    EXPECT_NEAR(solveFunction(square, 7, 1e-4f, {0, 1}), 1, 1e-4f);
    EXPECT_NEAR(solveFunction(square, 1e6f, 0, {0, 1e6f}), 1000, 1e-3f); // a tolerance that no float meets
}

TEST(MinimizeFunction, ClosesInOnTheSmallestValue)
{
    const auto valley = [](float x) { return (x - 0.3f) * (x - 0.3f); };
    const Minimum inside = minimizeFunction(valley, {0, 1}, 10, 8),
                  atTheEnd = minimizeFunction(valley, {0.5f, 1}, 10, 8);
    EXPECT_NEAR(inside.argument, 0.3f, 1e-4f);
    EXPECT_NEAR(inside.value, 0, 1e-6f);
    EXPECT_EQ(atTheEnd.argument, 0.5f);

    const auto flat = [](float) { return 2.0f; };
    EXPECT_EQ(sampleFunctionMinimum(flat, {-1, 1}, 5).argument, -1); // the first of equal ones
}

} // namespace
} // namespace qorin
