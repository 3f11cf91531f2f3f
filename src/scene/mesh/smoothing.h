// Which faces of a mesh form a round surface, and where it has its edges.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

class QorUniverse;

// Smooths the faces that meet at a point together when they bend there by less than the angle, in radians,
// and have a smoothing group in common. What was smoothed before does not count.
void autoSmooth(QorShape& shape, float angle);

// Gives every face its edges back.
void clearSmoothing(QorShape& shape);

// Smooths all meshes of a universe, which can have their triangles merged before.
void smoothUniverseShapes(QorUniverse& universe, float angle, bool mergeFirst);

} // namespace qorin
