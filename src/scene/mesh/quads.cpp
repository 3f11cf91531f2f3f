#include "scene/mesh/quads.h"

#include "core/angles.h"
#include "scene/mesh/mesh_edges.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/replace_faces.h"

#include <algorithm>
#include <utility>

namespace qorin {

namespace {

// Cosines, since directions are compared by their products.
const float OneTenthDegree = std::cos(toRadians(0.1f));
const float AlmostUpright = std::cos(toRadians(89.98f));
const float LeastTurn = std::cos(toRadians(15));

bool isFlatQuad(const std::array<Vect3, 4>& corners, const Vect3& normal)
{
    return std::all_of(corners.begin() + 1, corners.end(), [&](const Vect3& corner) {
        return std::abs(dot(normalised(corner - corners[0]), normal)) <= AlmostUpright;
    });
}

bool hasSoundEdges(const std::array<Vect3, 4>& corners)
{
    float shortest = length(corners[0] - corners[3]), longest = shortest;
    for (std::size_t i = 0; i < 3; ++i) {
        const float edge = length(corners[i + 1] - corners[i]);
        shortest = std::min(shortest, edge);
        longest = std::max(longest, edge);
    }
    return longest <= 100 * shortest;
}

// Seen from where the normal points, the outline turns left at each corner, and clearly so.
bool isClearlyConvex(const std::array<Vect3, 4>& corners, const Vect3& normal)
{
    for (std::size_t i = 0; i < 4; ++i) {
        const Vect3 in = normalised(corners[i] - corners[(i + 3) % 4]);
        const Vect3 out = normalised(corners[(i + 1) % 4] - corners[i]);
        if (dot(cross(in, out), normal) <= 0 || dot(in, out) > LeastTurn)
            return false;
    }
    return true;
}

// Puts the third corner of `other` into `face`, both being triangles, when the result is a sound
// quadrilateral. The edge between them runs from `start` on in `face`, and to it in `other`.
bool takeOver(QorShape& shape, ShapeFace& face, const ShapeFace& other, std::uint32_t start,
              const Vect3& normal)
{
    const auto cornerAt = [start](const ShapeFace& triangle) {
        return std::find(triangle.vertices.begin(), triangle.vertices.begin() + 3, start) -
               triangle.vertices.begin();
    };
    const auto corner = static_cast<std::size_t>(cornerAt(face));
    const std::uint32_t added = other.vertexAfter(static_cast<std::size_t>(cornerAt(other)));

    ShapeFace quad = face;
    std::copy_backward(face.vertices.begin() + corner + 1, face.vertices.begin() + 3, quad.vertices.end());
    quad.vertices[corner + 1] = added;
    quad.count = 4;

    std::array<Vect3, 4> corners;
    for (std::size_t i = 0; i < 4; ++i)
        corners[i] = shape.getVertices()[quad.vertices[(corner + i) % 4]].position;
    if (!isFlatQuad(corners, normal) || !hasSoundEdges(corners) || !isClearlyConvex(corners, normal))
        return false;
    quad.neighbours.insert(quad.neighbours.end(), other.neighbours.begin(), other.neighbours.end());
    face = std::move(quad);
    return true;
}

bool isBent(const QorShape& shape, const ShapeFace& face)
{
    if (face.count != 4)
        return false;
    std::array<Vect3, 4> corners;
    for (std::size_t i = 0; i < 4; ++i)
        corners[i] = shape.getVertices()[face.vertices[i]].position;
    return !isFlatQuad(corners, faceNormal(shape, face)) || !hasSoundEdges(corners);
}

} // namespace

void mergeTriangles(QorShape& shape)
{
    if (std::ranges::count(shape.getFaces(), 3, &ShapeFace::count) < 2)
        return;
    std::vector<ShapeFace>& faces = shape.editFaces();
    const std::vector<Vect3> normals = faceNormals(shape);
    const MeshEdges edges(shape);
    std::vector<std::uint32_t> standIns = eachForItself(shape);

    const auto isFree = [&](std::uint32_t face) { return standIns[face] == face && faces[face].count == 3; };
    const auto merge = [&](std::uint32_t face, std::uint32_t other, std::uint32_t start) {
        if (!isFree(face) || !isFree(other) || faces[face].smoothingGroups != faces[other].smoothingGroups ||
            dot(normals[face], normals[other]) < OneTenthDegree ||
            !takeOver(shape, faces[face], faces[other], start, normalised(normals[face] + normals[other])))
            return false;
        standIns[other] = face;
        return true;
    };

    for (std::uint32_t start = 0; start < edges.countPoints(); ++start) {
        for (const MeshEdges::Edge& edge : edges.facesAround(start)) {
            const auto opposite = edges.between(edge.end, start);
            const auto later = std::partition_point(
                opposite.begin(), opposite.end(), [&](const auto& other) { return other.face <= edge.face; });
            const auto candidates = static_cast<std::size_t>(opposite.end() - later);
            for (std::size_t i = 0; i < std::min(candidates, MeshEdges::MostCompared); ++i)
                if (merge(edge.face, later[static_cast<std::ptrdiff_t>(i)].face, start))
                    break;
        }
    }
    dropFaces(shape, standIns);
    shape.touch();
}

void splitBentQuads(QorShape& shape)
{
    std::vector<ShapeFace> faces;
    std::vector<std::uint32_t> positions, halves;
    for (const ShapeFace& face : shape.getFaces()) {
        positions.push_back(static_cast<std::uint32_t>(faces.size()));
        faces.push_back(face);
        if (!isBent(shape, face))
            continue;
        faces.back().count = 3;
        ShapeFace& half = faces.emplace_back();
        half.smoothingGroups = face.smoothingGroups;
        for (const std::size_t corner : {0, 2, 3})
            half.addVertex(face.vertices[corner]);
        halves.push_back(positions.back());
    }
    if (halves.empty())
        return;
    replaceFaces(shape, std::move(faces), positions);
    for (const std::uint32_t half : halves) {
        const std::vector<std::uint32_t> neighbours = shape.getFaces()[half].neighbours;
        for (const std::uint32_t neighbour : neighbours)
            shape.linkFaces(half + 1, neighbour);
        shape.linkFaces(half, half + 1);
    }
    shape.touch();
}

} // namespace qorin
