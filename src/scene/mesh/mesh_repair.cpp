#include "scene/mesh/mesh_repair.h"

#include "core/hash.h"
#include "scene/mesh/point_cells.h"
#include "scene/mesh/quads.h"
#include "scene/mesh/replace_faces.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>
#include <utility>

namespace qorin {

namespace {

// What lies at one place but for rounding lies exactly there afterwards.
void moveTogether(std::vector<ShapeVertex>& vertices, const VertexPlaces& places)
{
    std::vector<const Vect3*> positions(places.count);
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const Vect3*& position = positions[places.ofVertex[i]];
        if (position)
            vertices[i].position = *position;
        else
            position = &vertices[i].position;
    }
}

// For each vertex the first one that is the same.
std::vector<std::uint32_t> findFirstEquals(const std::vector<ShapeVertex>& vertices,
                                           const VertexPlaces& places)
{
    const auto hash = [&](std::uint32_t vertex) {
        const Vect2 texCoord = vertices[vertex].texCoord.value_or(Vect2());
        return hashTogether(places.ofVertex[vertex], texCoord.x, texCoord.y);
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

// Corners that have come to share a vertex are one.
void takeVertices(ShapeFace& face, const std::vector<std::uint32_t>& vertices)
{
    const std::size_t corners = std::exchange(face.count, 0);
    for (std::size_t corner = 0; corner < corners; ++corner) {
        const std::uint32_t vertex = vertices[face.vertices[corner]];
        if (face.count == 0 || vertex != face.vertices[face.count - 1])
            face.vertices[face.count++] = vertex;
    }
    if (face.count > 1 && face.vertices[0] == face.vertices[face.count - 1])
        --face.count;
}

// The back of a face has the same corners in the opposite order. Answers whether there was one.
bool removeBacks(QorShape& shape)
{
    using Outline = std::array<std::uint32_t, ShapeFace::MostVertices>;
    const VertexPlaces places = findPlaces(shape.getVertices());
    const auto hash = [](const Outline& outline) {
        return std::apply([](auto... points) { return hashTogether(points...); }, outline);
    };
    std::unordered_set<Outline, decltype(hash)> fronts(shape.getFaces().size(), hash);
    std::vector<std::uint32_t> standIns = eachForItself(shape);
    bool found = false;
    for (std::uint32_t i = 0; i < standIns.size(); ++i) {
        Outline outline;
        outline.fill(NoFace);
        const auto corners = shape.getFaces()[i].corners();
        const auto end = std::transform(corners.begin(), corners.end(), outline.begin(),
                                        [&](std::uint32_t vertex) { return places.ofVertex[vertex]; });
        Outline reversed = outline;
        std::reverse(reversed.begin(), reversed.begin() + (end - outline.begin()));
        const bool isBack = fronts.count(reversed) > 0;
        if (isBack || corners.size() < 3)
            standIns[i] = NoFace;
        else
            fronts.insert(outline);
        found |= isBack;
    }
    dropFaces(shape, standIns);
    return found;
}

} // namespace

void mergeDuplicateVertices(QorShape& shape)
{
    const VertexPlaces places = findPlaces(shape.getVertices(), weldingTolerance(shape.getBox()));
    moveTogether(shape.editVertices(), places);
    const std::vector<std::uint32_t> firsts = findFirstEquals(shape.getVertices(), places);
    for (ShapeFace& face : shape.editFaces())
        takeVertices(face, firsts);
    shape.touch();
}

void repair(QorShape& shape)
{
    mergeDuplicateVertices(shape);
    if (removeBacks(shape))
        shape.setTwoSided(true);
    splitBentQuads(shape);
    shape.touch();
}

} // namespace qorin
