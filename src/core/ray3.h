// Lines through space: rays, which begin somewhere and go on, and segments between two points.
#pragma once

#include "core/vect_math.h"

#include <optional>

namespace qorin {

struct Ray3 {
    Vect3 origin;
    Vect3 direction; // of length 1

    // Nothing when the points are one.
    static std::optional<Ray3> fromPoints(const Vect3& from, const Vect3& to);

    Vect3 pointAt(float distance) const { return origin + distance * direction; }
    float paramOf(const Vect3& point) const { return dot(point - origin, direction); }
    Vect3 project(const Vect3& point) const { return pointAt(paramOf(point)); }

    // Where the line goes through a sphere; nothing when it misses it. What lies behind the origin is left
    // out.
    struct Crossing {
        std::optional<Vect3> far, near;
    };
    std::optional<Crossing> intersectSphere(const Vect3& center, float radius) const;
};

struct Segment3 {
    Vect3 first, second;

    // The foot of the perpendicular; nothing when it falls beside the segment.
    std::optional<Vect3> project(const Vect3& point) const;
};

} // namespace qorin
