// How a point of a solid texture becomes the one number that a wave runs along: a coordinate gives bands, the
// distance from an axis rings, the distance from the origin shells.
#pragma once

#include "core/named_kinds.h"
#include "scene/point_lanes.h"

namespace qorin {

struct Parameterizer {
    std::string_view name;       // in model files
    std::string_view enumerator; // in statements
    Lanes (*parameters)(const PointLanes& points);

    // The last kind knows no wave: a texture's noise is all there is to see.
    bool isNull() const { return !parameters; }
};

std::span<const Parameterizer> parameterizers();

} // namespace qorin
