// Meshes that come from turning an outline around the z axis: spheres, cylinders, arrows.
#pragma once

#include "core/angles.h"
#include "core/outline.h"
#include "scene/qor_shape.h"

namespace qorin {

struct Revolution {
    // x is the distance from the axis, y the height. The outline is closed: its last point is joined to the
    // first. Seen with x to the right and y up it runs counter-clockwise, for the faces to look outwards.
    PointList profile;
    int slices = 36;
    float sweep = TwoPi; // a part of a turn leaves the solid open

    // Edges of the profile that bend by no more than this are rounded, as are the slices. Without one, every
    // face keeps its edges.
    std::optional<float> smoothingAngle = {};

    bool centered = false; // along the axis; else heights are those of the profile
};

// Null when the slices are too few to go around the axis. The new mesh has no name.
QorShape* buildRevolvedShape(QorUniverse& universe, const Revolution& solid);

// Has twice as many slices as steps from pole to pole.
QorShape* buildSphereShape(QorUniverse& universe, float radius, int steps,
                           std::optional<float> smoothingAngle = {});

} // namespace qorin
