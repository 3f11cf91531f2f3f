// How a texture is laid on a surface that has no texture coordinates of its own: flat along an axis, wrapped
// around one, or around a point.
#pragma once

#include "core/named_kinds.h"
#include "core/vect_math.h"

namespace qorin {

struct ProjectionParmizer {
    std::string_view name;
    int kind;    // the number that statements know it by
    Vect3 vAxis; // the direction in which v grows
    Vect2 (*project)(const Vect3& point);
};

std::span<const ProjectionParmizer> textureProjections();

} // namespace qorin
