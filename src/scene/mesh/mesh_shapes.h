// Meshes and objects from tables of points and faces: boxes, and whatever else the program builds by itself.
#pragma once

#include "scene/qor_shape.h"

#include <string_view>

namespace qorin {

class QorObject;

// Names the points of a face by position, counter-clockwise from outside. A triangle names its last one
// twice.
using FaceRow = std::array<std::uint32_t, 4>;

struct MeshTable {
    std::span<const Vect3> points;
    std::span<const FaceRow> faces;
    // One for each point, or none at all.
    std::span<const Vect3> normals = {};
    std::span<const Vect2> texCoords = {};
};

// The faces of a box over the points of Box3::corners.
inline constexpr std::array<FaceRow, 6> BoxFaces{
    {{0, 1, 5, 4}, {2, 3, 7, 6}, {1, 2, 6, 5}, {0, 4, 7, 3}, {4, 5, 6, 7}, {0, 3, 2, 1}}};

// Points that no face uses make no vertex.
QorShape& buildMeshShape(QorUniverse& universe, std::string_view name, const MeshTable& table);

// The box that is drawn around things, from -1 to 1 until it is fitted to one.
QorShape& buildBoundingBoxShape(QorUniverse& universe);

// An object with its own mesh. Its name gets a number that no other object has.
QorObject& buildMeshObject(QorUniverse& universe, std::string_view name, const MeshTable& table,
                           const Vect3& scales = {1, 1, 1});

// A box around the origin.
QorObject& buildBoxObject(QorUniverse& universe, const Vect3& size, std::string_view name);

} // namespace qorin
