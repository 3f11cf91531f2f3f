// A box along the axes that grows around what is put into it. A new one is empty; an empty box measures 0,
// overlaps nothing, and adds nothing to another.
#pragma once

#include "core/vect_math.h"

#include <algorithm>
#include <array>
#include <limits>

namespace qorin {

struct Box3 {
    // The corners of an empty box lie the wrong way round, so that the first point sets both.
    static constexpr float Far = std::numeric_limits<float>::infinity();
    Vect3 min{Far, Far, Far}, max{-Far, -Far, -Far};

    constexpr bool valid() const { return min.x <= max.x && min.y <= max.y && min.z <= max.z; }

    constexpr Vect3 size() const { return valid() ? max - min : Vect3{}; }
    constexpr float largestExtent() const { return largestOf(size()); }
    constexpr Vect3 center() const { return valid() ? (min + max) * 0.5f : Vect3{}; }

    // How far the box reaches from the origin: along one axis, and at its farthest corner.
    constexpr float largestCoordinate() const { return largestOf(reach()); }
    float cornerRadius() const { return length(reach()); }

    constexpr void extend(const Vect3& point)
    {
        min = smallerOfEach(min, point);
        max = largerOfEach(max, point);
    }
    constexpr void merge(const Box3& other)
    {
        min = smallerOfEach(min, other.min);
        max = largerOfEach(max, other.max);
    }

    // Boxes that only touch, or share no more than the tolerance on some axis, do not overlap.
    constexpr bool overlaps(const Box3& other, float tolerance = 0) const
    {
        return valid() && other.valid() && reachesInto(other, tolerance) &&
               other.reachesInto(*this, tolerance);
    }

    // The lower face counter-clockwise from (max x, min y), then the upper one in the same order.
    constexpr std::array<Vect3, 8> corners() const
    {
        const Vect3 &a = min, &b = max;
        return {{{b.x, a.y, a.z},
                 {b.x, b.y, a.z},
                 {a.x, b.y, a.z},
                 {a.x, a.y, a.z},
                 {b.x, a.y, b.z},
                 {b.x, b.y, b.z},
                 {a.x, b.y, b.z},
                 {a.x, a.y, b.z}}};
    }

    // The box around this one after a placement.
    constexpr Box3 transformed(const Mat4& placement) const;

private:
    static constexpr float largestOf(const Vect3& v) { return std::max({v.x, v.y, v.z}); }
    constexpr Vect3 reach() const { return valid() ? largerOfEach(max, -min) : Vect3{}; }
    constexpr bool reachesInto(const Box3& other, float tolerance) const
    {
        return max.x > other.min.x + tolerance && max.y > other.min.y + tolerance &&
               max.z > other.min.z + tolerance;
    }
};

constexpr Box3 Box3::transformed(const Mat4& placement) const
{
    if (!valid())
        return {};
    // Along each axis, one end of the box adds the least to a coordinate and the other the most. The sums run
    // in the order in which a point's do, so that no rounding carries a point out of the box.
    Box3 result{{}, {}};
    for (int axis = 0; axis < 3; ++axis) {
        const Vect3 a = min[axis] * placement.linear[axis], b = max[axis] * placement.linear[axis];
        result.min += smallerOfEach(a, b);
        result.max += largerOfEach(a, b);
    }
    result.min += placement.origin;
    result.max += placement.origin;
    return result;
}

// The cube of half size 1 around the origin.
inline constexpr Box3 UnitBox{{-1, -1, -1}, {1, 1, 1}};

} // namespace qorin
