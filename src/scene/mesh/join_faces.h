// Joins faces that lie side by side in one plane, where no picture can show a difference. Programs cut the
// side of a can or a wall into many strips, and a shelf full of them costs by the face.
#pragma once

#include "scene/mesh/drawn_corners.h"

namespace qorin {

// A corner goes only when it goes from all faces: where one face ends at the middle of another's edge,
// rounding would let light through.
void joinFlatFaces(std::vector<DrawnFace>& faces, const DrawnCorners& corners);

// Of a quadrilateral, seen from where the normal points to.
bool isConvexQuad(const Vect3& a, const Vect3& b, const Vect3& c, const Vect3& d, const Vect3& normal);

} // namespace qorin
