// Which way the faces of a mesh look, and which way the light finds them at their corners.
//
// Seen from where a face looks to, its corners run counter-clockwise. Smoothed faces look at each corner
// where they and their neighbours there look on average, so that no edge shows between them.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

// Of a face with these corners; a triangle has its first one again in place of the fourth. The null vector
// for a face without area, otherwise of length 1.
Vect3 normalAcross(const Vect3& a, const Vect3& b, const Vect3& c, const Vect3& d);

Vect3 faceNormal(const QorShape& shape, const ShapeFace& face);
std::vector<Vect3> faceNormals(const QorShape& shape);

// For each face its normals at its corners. Without any smoothing there are none.
using CornerNormals = std::array<Vect3, ShapeFace::MostVertices>;
std::vector<CornerNormals> cornerNormals(const QorShape& shape, const std::vector<Vect3>& faceNormals);

} // namespace qorin
