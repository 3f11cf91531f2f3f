#include "render/sample_pattern.h"
#include "tests/print_vectors.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

SamplePattern rotatedGrid()
{
    SamplePattern pattern(2, 2);
    pattern.setOffset(0, 0, {0.75f, 0.25f});
    pattern.setOffset(1, 0, {1.75f, 0.75f});
    pattern.setOffset(0, 1, {0.25f, 1.25f});
    pattern.setOffset(1, 1, {1.25f, 1.75f});
    return pattern;
}

TEST(SamplePattern, RepeatsWithoutEnd)
{
    const SamplePattern pattern = rotatedGrid(), wide = pattern.repeated(3, 2);
    EXPECT_EQ(pattern.position(3, 1), (Vect2{3.25f, 1.75f}));
    EXPECT_EQ(pattern.position(4, 5), (Vect2{4.25f, 5.25f}));
    EXPECT_EQ(wide.width(), 6);
    EXPECT_EQ(wide.height(), 4);
    EXPECT_EQ(wide.position(9, 7), pattern.position(9, 7));
}

TEST(SamplePattern, JitterKeepsEverySampleInItsCellAndIsTheSameEveryTime)
{
    SamplePattern pattern = rotatedGrid().repeated(25, 25), same = pattern, unmoved = pattern;
    pattern.jitter(1);
    same.jitter(1);
    unmoved.jitter(0);
    int moved = 0;
    for (int row = 0; row < 50; ++row)
        for (int column = 0; column < 50; ++column) {
            const Vect2 inCell = pattern.position(column, row) - Vect2{float(column), float(row)};
            ASSERT_TRUE(inCell.x >= 0 && inCell.x <= 1 && inCell.y >= 0 && inCell.y <= 1)
                << column << ' ' << row;
            ASSERT_EQ(pattern.position(column, row), same.position(column, row));
            ASSERT_EQ(unmoved.position(column, row), rotatedGrid().position(column, row));
            moved += pattern.position(column, row) != unmoved.position(column, row);
        }
    EXPECT_GT(moved, 2400);
}

} // namespace
} // namespace qorin
