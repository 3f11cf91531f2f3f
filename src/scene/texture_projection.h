// How a texture is laid on a surface that has no texture coordinates of its own: flat along an axis, wrapped
// around one, or around a point.
#pragma once

#include "core/named_kinds.h"
#include "scene/point_lanes.h"

namespace qorin {

struct ProjectionParmizer {
    std::string_view name;
    int kind;    // the number that statements know it by
    Vect3 vAxis; // the direction in which v grows
    PlaneLanes (*project)(const PointLanes& points);
};

std::span<const ProjectionParmizer> textureProjections();

} // namespace qorin
