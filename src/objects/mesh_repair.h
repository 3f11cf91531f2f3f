// Puts the faces of a mesh in order: what imported files hold twice, in pieces, or the wrong way round.
#pragma once

#include "objects/qor_shape.h"

namespace qorin {

// Makes one face of two triangles that lie in a plane and form a sound quadrilateral.
void mergeTriangles(QorShape& shape);

// Turns faces round so that those which share an edge look to the same side. The first face of each connected
// piece stays as it is.
void unifyNormals(QorShape& shape);

// Lets the faces that meet at a point share one vertex there, as long as texture coordinates and normals
// agree: where two pictures meet, each side needs its own. Vertices that no face has any more stay.
void mergeDuplicateVertices(QorShape& shape);

// Cuts quadrilaterals in two that are bent or far longer than wide.
void splitBentQuads(QorShape& shape);

// The whole repair: merged vertices, one face in place of two that lie back to back, and no bent
// quadrilaterals.
enum class Orientation { Keep, Unify };
void repair(QorShape& shape, Orientation orientation);

} // namespace qorin
