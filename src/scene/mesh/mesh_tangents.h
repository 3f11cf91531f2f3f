// How the picture lies on a mesh: the direction in which u grows. A surface is bent along it by a bump map,
// and brushed metal has its grain there.
#pragma once

#include "core/vect_math.h"

#include <vector>

namespace qorin {

class QorShape;

// For each vertex, from all faces that it belongs to, and of length 1. Null where the picture has no extent.
std::vector<Vect3> vertexTangents(const QorShape& shape);

} // namespace qorin
