// Eight points worked on together. A loop over their lanes has a fixed length and no other arrays to mind, so
// the compiler turns it into vector instructions.
#pragma once

#include "core/vect_math.h"

#include <array>
#include <cstddef>

namespace qorin {

inline constexpr std::size_t LaneCount = 8;

using Lanes = std::array<float, LaneCount>;

// Like a Vect3, also eight colours.
struct PointLanes {
    Lanes x, y, z;
};

struct PlaneLanes {
    Lanes x, y;
};

inline Lanes operator*(const Lanes& values, float factor)
{
    Lanes result;
    for (std::size_t lane = 0; lane < LaneCount; ++lane)
        result[lane] = values[lane] * factor;
    return result;
}

// Each coordinate by its own factor.
inline PointLanes operator*(const PointLanes& points, const Vect3& factors)
{
    return {points.x * factors.x, points.y * factors.y, points.z * factors.z};
}

} // namespace qorin
