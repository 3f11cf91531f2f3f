#include "core/angles.h"
#include "core/vect_math.h"
#include "tests/print_vectors.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

using ::testing::PrintToString;

constexpr float Near = 1e-6f;

::testing::AssertionResult near(const Vect3& actual, const Vect3& expected, float tolerance = Near)
{
    if (vectorsNear(actual, expected, tolerance))
        return ::testing::AssertionSuccess();
    return ::testing::AssertionFailure() << PrintToString(actual) << " is not " << PrintToString(expected);
}

TEST(VectMath, RotationsTurnCounterClockwiseAboutTheirAxis)
{
    const struct {
        int axis;
        Vect3 point, turned;
    } quarterTurns[] = {
        {0, {5, 1, 0}, {5, 0, 1}},  {0, {0, 0, 1}, {0, -1, 0}}, {1, {0, 5, 1}, {1, 5, 0}},
        {1, {1, 0, 0}, {0, 0, -1}}, {2, {1, 0, 5}, {0, 1, 5}},  {2, {0, 1, 0}, {-1, 0, 0}},
    };
    for (const auto& c : quarterTurns)
        EXPECT_TRUE(near(c.point * rotationAbout(c.axis, Pi / 2), c.turned)) << "about axis " << c.axis;
    EXPECT_TRUE(near(Vect3{1, 0, 0} * rotationZ(Pi / 6), {std::sqrt(3.0f) / 2, 0.5f, 0}));
}

TEST(VectMath, ProductsActFromLeftToRight)
{
    const Mat4 turn{rotationZ(Pi / 2), {}}, stretchAndMove{{{2, 0, 0}, {0, 3, 0}, {0, 0, 4}}, {10, 20, 30}};
    const Vect3 point{1, 0, 1};
    EXPECT_TRUE(near(point * (turn * stretchAndMove), {10, 23, 34}, 1e-5f));
    EXPECT_TRUE(near(point * (stretchAndMove * turn), {-20, 12, 34}, 1e-5f));
}

TEST(VectMath, AnInverseLeadsBackAtEverySize)
{
    const Mat3 skew{{1, 2, 0}, {0, 1, -1}, {3, 0, 1}}; // its determinant is -5
    EXPECT_EQ(determinant(skew), -5);
    for (const float size : {1e-15f, 1e-3f, 1.0f, 1e15f}) {
        const Mat4 placement{skew * size, Vect3{7, -8, 9} * size};
        const Vect3 point{0.5f, -2, 3};
        EXPECT_TRUE(near(point * placement * inverse(placement), point, 1e-5f)) << size;
    }
    const Mat3 flat{{2, 0, 0}, {0, 3, 0}, {0, 0, 0}};
    EXPECT_EQ(inverse(flat), (Mat3{{0, 0, 0}, {0, 0, 0}, {0, 0, 6}}));
}

TEST(VectMath, PerpendicularsAreUnitVectorsUnlessThereIsNoDirection)
{
    for (const Vect3& v : {Vect3{1, 0, 0}, {0, -3, 0}, {0, 0, 1e-3f}, {2, 5, -5}, {4, -3, 2}}) {
        const Vect3 p = perpendicularVector(v);
        EXPECT_NEAR(dot(p, v), 0, Near) << PrintToString(v);
        EXPECT_NEAR(length(p), 1, Near) << PrintToString(v);
    }
    EXPECT_EQ(perpendicularVector({}), Vect3{});
    EXPECT_EQ(normalised(Vect3{1e-21f, 0, 0}), (Vect3{1e-21f, 0, 0}));
}

TEST(VectMath, PolarAnglesRunThroughOneTurn)
{
    const struct {
        Vect2 v;
        float length, angle;
    } cases[] = {
        {{3, 0}, 3, 0},
        {{0, 2}, 2, Pi / 2},
        {{-1, 0}, 1, Pi},
        {{0, -1}, 1, 1.5f * Pi},
        {{1, -1}, std::sqrt(2.0f), 1.75f * Pi},
        {{0, 0}, 0, 1.5f * Pi},
    };
    for (const auto& c : cases) {
        const Polar polar = toPolar(c.v);
        EXPECT_FLOAT_EQ(polar.length, c.length) << PrintToString(c.v);
        EXPECT_FLOAT_EQ(polar.angle, c.angle) << PrintToString(c.v);
        EXPECT_LT(length(fromPolar(polar) - c.v), Near) << PrintToString(c.v);
    }
}

TEST(VectMath, AClampLetsNothingThroughThatIsNoNumber)
{
    EXPECT_EQ(clampEach({-5, 0.5f, 5}, {-1, 1}), (Vect3{-1, 0.5f, 1}));
    EXPECT_EQ((Range{-1, 1}.clamp(std::nanf(""))), -1);
}

} // namespace
} // namespace qorin
