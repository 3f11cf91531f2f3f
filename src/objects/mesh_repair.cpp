#include "objects/mesh_repair.h"

#include "core/angles.h"
#include "objects/mesh_edges.h"
#include "objects/mesh_normals.h"
#include "objects/point_cells.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <unordered_set>
#include <utility>

namespace qorin {

namespace {

constexpr std::uint32_t Gone = 0xFFFFFFFF;

std::size_t hashOf(const std::array<std::uint32_t, 4>& numbers)
{
    std::uint64_t hash = 0;
    for (const std::uint32_t number : numbers) {
        hash = (hash ^ number) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
}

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

// Tells the neighbours what became of the faces: for each old one the position of the face that stands for
// it.
void renumberNeighbours(std::vector<ShapeFace>& faces, const std::vector<std::uint32_t>& positions)
{
    std::vector<std::uint32_t> lastSeenAt(faces.size(), Gone);
    for (std::uint32_t i = 0; i < faces.size(); ++i) {
        lastSeenAt[i] = i;
        std::vector<std::uint32_t>& neighbours = faces[i].neighbours;
        const auto isNone = [&](std::uint32_t& neighbour) {
            neighbour = positions[neighbour];
            return neighbour == Gone || std::exchange(lastSeenAt[neighbour], i) == i;
        };
        neighbours.erase(std::remove_if(neighbours.begin(), neighbours.end(), isNone), neighbours.end());
    }
}

// Deletes faces. `standIn` tells for each face which one stands for it: itself, another that stays, or none.
void replaceFaces(QorShape& shape, const std::vector<std::uint32_t>& standIn)
{
    std::vector<ShapeFace> kept;
    std::vector<std::uint32_t> positions(standIn.size(), Gone);
    for (std::uint32_t i = 0; i < standIn.size(); ++i) {
        if (standIn[i] != i)
            continue;
        positions[i] = static_cast<std::uint32_t>(kept.size());
        kept.push_back(std::move(shape.editFaces()[i]));
    }
    for (std::uint32_t i = 0; i < standIn.size(); ++i)
        if (standIn[i] != Gone)
            positions[i] = positions[standIn[i]];
    renumberNeighbours(kept, positions);
    shape.editFaces() = std::move(kept);
}

std::vector<std::uint32_t> eachForItself(const QorShape& shape)
{
    std::vector<std::uint32_t> standIn(shape.getFaces().size());
    std::iota(standIn.begin(), standIn.end(), 0);
    return standIn;
}

// The faces around a point in their own order, each by its edge that starts there.
std::vector<MeshEdges::Edge> facesAround(const MeshEdges& edges, std::uint32_t point)
{
    const auto around = edges.from(point);
    std::vector<MeshEdges::Edge> inOrder(around.begin(), around.end());
    std::sort(inOrder.begin(), inOrder.end(), [](const auto& a, const auto& b) { return a.face < b.face; });
    return inOrder;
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

} // namespace

void mergeTriangles(QorShape& shape)
{
    std::vector<ShapeFace>& faces = shape.editFaces();
    const std::vector<Vect3> normals = faceNormals(shape);
    const MeshEdges edges(shape);
    std::vector<std::uint32_t> standIn = eachForItself(shape);

    const auto isFree = [&](std::uint32_t face) { return standIn[face] == face && faces[face].count == 3; };
    const auto merge = [&](std::uint32_t face, std::uint32_t other, std::uint32_t start) {
        if (!isFree(face) || !isFree(other) || faces[face].smoothingGroups != faces[other].smoothingGroups ||
            dot(normals[face], normals[other]) < OneTenthDegree ||
            !takeOver(shape, faces[face], faces[other], start, normalised(normals[face] + normals[other])))
            return false;
        standIn[other] = face;
        return true;
    };

    for (std::uint32_t start = 0; start < edges.countPoints(); ++start) {
        for (const MeshEdges::Edge& edge : facesAround(edges, start)) {
            const auto opposite = edges.between(edge.end, start);
            const auto later = std::partition_point(
                opposite.begin(), opposite.end(), [&](const auto& other) { return other.face <= edge.face; });
            const auto end = later + std::min(opposite.end() - later, MeshEdges::MostCompared);
            std::find_if(later, end, [&](const auto& other) { return merge(edge.face, other.face, start); });
        }
    }
    replaceFaces(shape, standIn);
    shape.touch();
}

void unifyNormals(QorShape& shape)
{
    std::vector<ShapeFace>& faces = shape.editFaces();
    const MeshEdges edges(shape);
    enum State : char { Unseen, Kept, Turned };
    std::vector<State> states(faces.size(), Unseen);
    std::vector<bool> crossed(edges.count()); // by the first edge of those between the same points
    std::vector<std::uint32_t> reached;

    const auto reach = [&](std::uint32_t face, State state) {
        if (states[face] != Unseen)
            return;
        states[face] = state;
        reached.push_back(face);
    };
    const auto cross = [&](std::span<const MeshEdges::Edge> along, State state) {
        if (along.empty() || crossed[edges.position(along.front())])
            return;
        crossed[edges.position(along.front())] = true;
        for (const MeshEdges::Edge& edge : along)
            reach(edge.face, state);
    };

    for (std::uint32_t point = 0; point < edges.countPoints(); ++point) {
        for (const MeshEdges::Edge& edge : facesAround(edges, point)) {
            reach(edge.face, Kept);
            while (!reached.empty()) {
                const ShapeFace& face = faces[reached.back()];
                const State state = states[reached.back()];
                reached.pop_back();
                for (std::size_t corner = 0; corner < face.count; ++corner) {
                    const std::uint32_t start = face.vertices[corner], end = face.vertexAfter(corner);
                    if (start == end)
                        continue;
                    cross(edges.between(end, start), state);
                    cross(edges.between(start, end), state == Kept ? Turned : Kept);
                }
            }
        }
    }

    for (std::size_t i = 0; i < faces.size(); ++i)
        if (states[i] == Turned)
            faces[i].reverse();
    shape.touch();
}

namespace {

// For each vertex the first one that is the same.
std::vector<std::uint32_t> findFirstEquals(const std::vector<ShapeVertex>& vertices, double tolerance)
{
    const VertexPlaces places = findPlaces(vertices, tolerance);
    const auto hash = [&](std::uint32_t vertex) {
        const Vect2 texCoord = vertices[vertex].texCoord.value_or(Vect2());
        return hashOf({places.ofVertex[vertex], std::bit_cast<std::uint32_t>(texCoord.x + 0.0f),
                       std::bit_cast<std::uint32_t>(texCoord.y + 0.0f)});
    };
    const auto areEqual = [&](std::uint32_t a, std::uint32_t b) {
        return places.ofVertex[a] == places.ofVertex[b] && vertices[a].texCoord == vertices[b].texCoord &&
               vertices[a].normal == vertices[b].normal;
    };
    std::unordered_set<std::uint32_t, decltype(hash), decltype(areEqual)> distinct(vertices.size(), hash,
                                                                                   areEqual);
    std::vector<std::uint32_t> firsts(vertices.size());
    for (std::uint32_t i = 0; i < vertices.size(); ++i)
        firsts[i] = *distinct.insert(i).first;
    return firsts;
}

// Corners that have come to share a vertex are one, as long as three others are left.
void takeVertices(ShapeFace& face, const std::vector<std::uint32_t>& vertices)
{
    for (std::size_t corner = 0; corner < face.count; ++corner)
        face.vertices[corner] = vertices[face.vertices[corner]];
    if (face.count < 4)
        return;
    const auto end = std::unique(face.vertices.begin(), face.vertices.end());
    face.count = static_cast<std::size_t>(end - face.vertices.begin());
    if (face.count == 4 && face.vertices[0] == face.vertices[3])
        face.count = 3;
}

// The back of a face has the same corners in the opposite order. Answers whether there was one.
bool removeBacks(QorShape& shape)
{
    using Outline = std::array<std::uint32_t, ShapeFace::MostVertices>;
    const VertexPlaces places = findPlaces(shape.getVertices(), weldingTolerance(shape.getBox()));
    std::unordered_set<Outline, decltype(&hashOf)> fronts(shape.getFaces().size(), hashOf);
    std::vector<std::uint32_t> standIn = eachForItself(shape);
    bool found = false;
    for (std::uint32_t i = 0; i < standIn.size(); ++i) {
        Outline outline;
        outline.fill(Gone);
        const auto corners = shape.getFaces()[i].corners();
        const auto end = std::transform(corners.begin(), corners.end(), outline.begin(),
                                        [&](std::uint32_t vertex) { return places.ofVertex[vertex]; });
        Outline reversed = outline;
        std::reverse(reversed.begin(), reversed.begin() + (end - outline.begin()));
        if (corners.size() >= 3 && fronts.count(reversed)) {
            standIn[i] = Gone;
            found = true;
        } else {
            fronts.insert(outline);
        }
    }
    if (found)
        replaceFaces(shape, standIn);
    return found;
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

void mergeDuplicateVertices(QorShape& shape)
{
    const std::vector<std::uint32_t> firsts =
        findFirstEquals(shape.getVertices(), weldingTolerance(shape.getBox()));
    for (ShapeFace& face : shape.editFaces())
        takeVertices(face, firsts);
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
    renumberNeighbours(faces, positions);
    shape.editFaces() = std::move(faces);
    for (const std::uint32_t half : halves) {
        const std::vector<std::uint32_t> neighbours = shape.getFaces()[half].neighbours;
        for (const std::uint32_t neighbour : neighbours)
            shape.linkFaces(half + 1, neighbour);
        shape.linkFaces(half, half + 1);
    }
    shape.touch();
}

void repair(QorShape& shape, Orientation orientation)
{
    mergeDuplicateVertices(shape);
    if (removeBacks(shape))
        shape.setTwoSided(true);
    splitBentQuads(shape);
    if (orientation == Orientation::Unify)
        unifyNormals(shape);
    shape.touch();
}

} // namespace qorin
