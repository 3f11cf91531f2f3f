#include "core/angles.h"
#include "core/box3.h"
#include "tests/print_vectors.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Box3, AnEmptyBoxMeasuresNothingAndAddsNothing)
{
    const Box3 empty, box{{1, 2, 3}, {4, 5, 6}};
    EXPECT_FALSE(empty.valid());
    EXPECT_EQ(empty.size(), Vect3{});
    EXPECT_EQ(empty.center(), Vect3{});
    EXPECT_EQ(empty.largestCoordinate(), 0);
    EXPECT_EQ(empty.cornerRadius(), 0);
    EXPECT_FALSE(empty.overlaps(box) || box.overlaps(empty));
    EXPECT_FALSE(empty.transformed({rotationZ(1), {1, 1, 1}}).valid());

    Box3 merged = box;
    merged.merge(empty);
    EXPECT_EQ(merged.min, box.min);
    EXPECT_EQ(merged.max, box.max);
    merged = empty;
    merged.merge(box);
    EXPECT_EQ(merged.min, box.min);
    EXPECT_EQ(merged.max, box.max);
}

TEST(Box3, GrowsAroundPointsAndMeasuresThem)
{
    Box3 box;
    box.extend({1, -6, 2});
    EXPECT_TRUE(box.valid());
    EXPECT_EQ(box.largestExtent(), 0);
    box.extend({3, -1, 0});
    EXPECT_EQ(box.size(), (Vect3{2, 5, 2}));
    EXPECT_EQ(box.largestExtent(), 5);
    EXPECT_EQ(box.center(), (Vect3{2, -3.5f, 1}));
    EXPECT_EQ(box.largestCoordinate(), 6);
    EXPECT_EQ(box.cornerRadius(), 7); // of (3, 6, 2)
}

TEST(Box3, BoxesThatOnlyTouchDoNotOverlap)
{
    const Box3 box{{0, 0, 0}, {2, 2, 2}};
    const struct {
        Vect3 corner;
        float tolerance;
        bool overlap;
    } cases[] = {
        {{2, 0, 0}, 0, false},       {{1.9f, 0, 0}, 0, true},   {{1.9f, 0, 0}, 0.25f, false},
        {{1.5f, 1, 1}, 0.25f, true}, {{1, 1, -2.5f}, 0, false}, {{-1, -1, -1}, 0, true},
    };
    for (const auto& c : cases) {
        const Box3 other{c.corner, c.corner + Vect3{2, 2, 2}};
        EXPECT_EQ(box.overlaps(other, c.tolerance), c.overlap) << ::testing::PrintToString(c.corner);
        EXPECT_EQ(other.overlaps(box, c.tolerance), c.overlap) << ::testing::PrintToString(c.corner);
    }
}

TEST(Box3, APlacedBoxIsTheBoxOfItsPlacedCorners)
{
    const Box3 box{{-1, 2, 0.1f}, {3, 2.7f, 5}};
    const Mat4 placements[] = {
        {rotationZ(Pi), {}},
        {rotationX(0.7f) * rotationY(-2.1f) * rotationZ(4), {1e3f, -0.3f, 7}},
        {{{-2, 0, 0}, {0, 1e-3f, 0}, {1, 1, -1}}, {0, 0, 1}},
    };
    for (const Mat4& placement : placements) {
        Box3 expected;
        for (const Vect3& corner : box.corners())
            expected.extend(corner * placement);
        const Box3 placed = box.transformed(placement);
        EXPECT_EQ(placed.min, expected.min);
        EXPECT_EQ(placed.max, expected.max);
    }
}

} // namespace
} // namespace qorin
