// Smooth random values in space, from 0 to 1: what makes marble and wood irregular.
//
// Space is cut into cubes of size 1. At every corner the value is 0.5 and rises in a direction drawn at
// random; between the corners it is blended. It repeats every 4096 cubes along each axis, and is the same in
// every run and on every machine, since stored scenes show it. Points that are no numbers get a value, too.
#pragma once

#include "scene/point_lanes.h"

namespace qorin {

Lanes perlinNoise(const PointLanes& points);

} // namespace qorin
