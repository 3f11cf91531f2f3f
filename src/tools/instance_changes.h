// What the tools do that turn an instance or change its size: see instance_tool.h.
#pragma once

#include "scene/so.h"
#include "tools/instance_tool.h"

#include <cmath>

namespace qorin {

template <bool sideways, bool up>
void turnInstance(SO& instance, const InstancePlace& start, Vect2 way)
{
    const Vect3& angles = start.orientation;
    instance.setOrientation({angles.x + (sideways ? way.x : 0), angles.y + (up ? way.y : 0), angles.z});
}

inline void resizeInstance(SO& instance, const InstancePlace& start, Vect2 way)
{
    instance.setSize(start.size * std::exp(way.x));
}

} // namespace qorin
