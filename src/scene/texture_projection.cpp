#include "scene/texture_projection.h"

#include "core/angles.h"

namespace qorin {

namespace {

// The angle of a point of the plane, in turns from -0.5 to 0.5.
float turns(float x, float y) { return std::atan2(y, x) / TwoPi; }

Vect2 spherical(const Vect3& p)
{
    const float distance = length(p);
    return {turns(p.x, p.y), distance > 0 ? clampedAsin(p.z / distance) / TwoPi : 0};
}

constexpr ProjectionParmizer Projections[] = {
    {"ParaX",
     1,
     {0, 0, 1},
     [](const Vect3& p) {
         return Vect2{p.y, p.z};
     }},
    {"ParaY",
     2,
     {0, 0, 1},
     [](const Vect3& p) {
         return Vect2{-p.x, p.z};
     }},
    {"ParaZ",
     3,
     {-1, 0, 0},
     [](const Vect3& p) {
         return Vect2{p.y, -p.x};
     }},
    {"PerpX",
     4,
     {1, 0, 0},
     [](const Vect3& p) {
         return Vect2{turns(p.y, p.z), p.x};
     }},
    {"PerpY",
     5,
     {0, 1, 0},
     [](const Vect3& p) {
         return Vect2{turns(p.x, -p.z), p.y};
     }},
    {"PerpZ",
     6,
     {0, 0, 1},
     [](const Vect3& p) {
         return Vect2{turns(p.x, p.y), p.z};
     }},
    {"Spherical", 7, {0, 0, 1}, spherical},
};

} // namespace

std::span<const ProjectionParmizer> textureProjections() { return Projections; }

} // namespace qorin
