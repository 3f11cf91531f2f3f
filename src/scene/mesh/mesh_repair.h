// Puts a mesh in order that holds things twice, as imported files do.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

// Brings vertices together that lie at one place but for rounding, and lets the faces there share one, as
// long as texture coordinates and normals agree: where two pictures meet, each side needs its own. Vertices
// that no face has any more stay.
void mergeDuplicateVertices(QorShape& shape);

// Merges vertices and cuts bent quadrilaterals in two. Faces go that have fewer than three corners left, and
// one of two that lie back to back; the mesh is drawn from both sides then.
void repair(QorShape& shape);

} // namespace qorin
