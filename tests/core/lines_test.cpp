#include "core/ray3.h"
#include "core/segment2.h"
#include "tests/print_vectors.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Segment2, MeasuresToItsNearestPoint)
{
    const Segment2 segment{{1, 1}, {5, 1}};
    EXPECT_EQ(segment.distance({3, 4}), 3);
    EXPECT_EQ(segment.distance({8, 5}), 5);
    EXPECT_EQ(segment.distance({1, -1}), 2);
    EXPECT_EQ((Segment2{{1, 1}, {1, 1}}.distance({1, 3})), 2);
}

TEST(Segment3, ProjectsWhatLiesBesideIt)
{
    const Segment3 segment{{0, 0, 0}, {10, 0, 0}};
    EXPECT_EQ(segment.project({4, 3, 0}), Vect3({4, 0, 0}));
    EXPECT_EQ(segment.project({10, 3, 0}), Vect3({10, 0, 0}));
    EXPECT_FALSE(segment.project({11, 0, 0}));
    EXPECT_FALSE((Segment3{{1, 1, 1}, {1, 1, 1}}.project({1, 1, 1})));
}

TEST(Ray3, GoesThroughASphereAheadOfIt)
{
    const Ray3 ray = *Ray3::fromPoints({0, 0, 0}, {5, 0, 0});
    const auto ahead = ray.intersectSphere({10, 3, 0}, 5);
    EXPECT_EQ(ahead->near, Vect3({6, 0, 0}));
    EXPECT_EQ(ahead->far, Vect3({14, 0, 0}));
    const auto around = ray.intersectSphere({0, 0, 0}, 2);
    EXPECT_FALSE(around->near);
    EXPECT_EQ(around->far, Vect3({2, 0, 0}));
    EXPECT_FALSE(ray.intersectSphere({0, 9, 0}, 5));
    EXPECT_FALSE(Ray3::fromPoints({1, 2, 3}, {1, 2, 3}));
}

} // namespace
} // namespace qorin
