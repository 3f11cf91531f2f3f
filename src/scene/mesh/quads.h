// Makes quadrilaterals of triangles, and the other way round.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

// Makes one face of two triangles that lie in a plane and form a sound quadrilateral.
void mergeTriangles(QorShape& shape);

// Cuts quadrilaterals in two that are bent or far longer than wide.
void splitBentQuads(QorShape& shape);

} // namespace qorin
