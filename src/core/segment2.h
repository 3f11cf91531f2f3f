// A segment in the plane, such as an axis of the scene as the view shows it.
#pragma once

#include "core/vect_math.h"

#include <algorithm>

namespace qorin {

struct Segment2 {
    Vect2 start, end;

    // The point of the segment that is nearest to another one.
    Vect2 nearestPoint(Vect2 point) const
    {
        const Vect2 way = end - start;
        const float square = dot(way, way);
        const float part = square > 0 ? std::clamp(dot(point - start, way) / square, 0.0f, 1.0f) : 0;
        return start + part * way;
    }

    float distance(Vect2 point) const { return length(point - nearestPoint(point)); }
};

} // namespace qorin
