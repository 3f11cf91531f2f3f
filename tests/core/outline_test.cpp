#include "core/angles.h"
#include "core/outline.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

const PointList Square{{0, 0}, {2, 0}, {2, 2}, {0, 2}};
const PointList Comb{{0, 0}, {7, 0}, {7, 3}, {6, 3}, {6, 1}, {4, 1},
                     {4, 3}, {3, 3}, {3, 1}, {1, 1}, {1, 3}, {0, 3}};
const PointList Star{{0, 3}, {-1, 1}, {-3, 0}, {-1, -1}, {0, -3}, {1, -1}, {3, 0}, {1, 1}};

float areaOf(const PointList& outline)
{
    float area = 0;
    for (std::size_t i = 1; i + 1 < outline.size(); ++i)
        area += cross(outline[i] - outline[0], outline[i + 1] - outline[0]) / 2;
    return area;
}

bool isConvex(const PointList& outline)
{
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vect2 a = outline[i], b = outline[(i + 1) % outline.size()],
                    c = outline[(i + 2) % outline.size()];
        if (cross(b - a, c - b) < 0)
            return false;
    }
    return true;
}

TEST(Outline, ConvexPiecesCoverThePolygon)
{
    const PointList clockwiseComb(Comb.rbegin(), Comb.rend());
    for (PointList polygon : {Square, Comb, clockwiseComb, Star}) {
        const float area = std::abs(areaOf(polygon));
        ASSERT_EQ(preparePolygon(polygon), PolygonState::Ready);
        float covered = 0;
        std::size_t pieces = 0;
        while (polygon.size() >= 3) {
            const PointList piece = splitConvex(polygon);
            EXPECT_TRUE(isConvex(piece));
            covered += areaOf(piece);
            ++pieces;
        }
        EXPECT_FLOAT_EQ(covered, area);
        EXPECT_LE(pieces, 5u);
    }
}

TEST(Outline, WhatIsNoPolygonIsTold)
{
    const struct {
        PointList points;
        PolygonState state;
        std::size_t left;
    } cases[] = {
        {{}, PolygonState::TooFewPoints, 0},
        {{{0, 0}, {1, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}}, PolygonState::Ready, 4},
        {{{0, 0}, {2, 2}, {2, 0}, {0, 2}}, PolygonState::CrossesItself, 4},
        {{{0, 0}, {3, 0}, {1, 0}}, PolygonState::TooFewPoints, 2},
    };
    for (const auto& [points, state, left] : cases) {
        PointList polygon = points;
        EXPECT_EQ(preparePolygon(polygon), state);
        EXPECT_EQ(polygon.size(), left);
    }
}

TEST(Outline, IsSmoothWhereItBendsLittle)
{
    const PointList houseFront{{0, 0}, {2, 0}, {2, 2}, {1, 3}, {0, 2}};
    const std::vector<bool> roofBends{false, false, true, false, true};
    EXPECT_EQ(markSmooth(houseFront, toRadians(50)), roofBends);
    EXPECT_EQ(markSmooth(houseFront, Pi), std::vector<bool>(5, true));
}

} // namespace
} // namespace qorin
