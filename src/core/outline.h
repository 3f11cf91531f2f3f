// Closed outlines in the plane, given by their points: the profiles of solids of revolution, and polygons
// that are cut into convex pieces.
//
//     if (preparePolygon(outline) == PolygonState::Ready)
//         while (outline.size() >= 3)
//             draw(splitConvex(outline));
#pragma once

#include "core/vect_math.h"

#include <vector>

namespace qorin {

// The last point is joined to the first.
using PointList = std::vector<Vect2>;

// For each point, whether the outline bends there by no more than the angle, in radians.
std::vector<bool> markSmooth(const PointList& outline, float angle);

enum class PolygonState { Ready, TooFewPoints, CrossesItself, WithoutArea };

// Takes out points that make no corner, and brings the others into counter-clockwise order.
PolygonState preparePolygon(PointList& polygon);

// Cuts a convex piece off a polygon that is ready. Of the last one nothing is left.
PointList splitConvex(PointList& polygon);

} // namespace qorin
