#include "scene/mesh/smoothing.h"

#include "scene/mesh/mesh_edges.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/point_cells.h"
#include "scene/mesh/quads.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

bool dropNeighbours(QorShape& shape)
{
    const bool wasSmoothed = shape.hasSmoothing();
    for (ShapeFace& face : shape.editFaces())
        face.neighbours.clear();
    return wasSmoothed;
}

} // namespace

void autoSmooth(QorShape& shape, float angle)
{
    dropNeighbours(shape);
    const std::vector<ShapeFace>& faces = shape.getFaces();
    const std::vector<Vect3> normals = faceNormals(shape);
    const float leastCosine = std::cos(angle);
    const auto areRound = [&](std::uint32_t a, std::uint32_t b) {
        return a != b && (faces[a].smoothingGroups & faces[b].smoothingGroups) &&
               dot(normals[a], normals[b]) > leastCosine;
    };

    // By places, since vertices that differ in their texture coordinates alone make no edge.
    const VertexPlaces places = findPlaces(shape.getVertices());
    const MeshEdges edges(shape, places);
    for (std::uint32_t place = 0; place < places.count; ++place) {
        // In a circle, for the tip of a fine cone to look the same from all sides. Where thousands meet, each
        // looks at fewer: files may lay that many bodies on top of each other.
        constexpr std::size_t MostPairs = 100'000;
        const auto around = edges.from(place);
        const std::size_t reach =
            std::min({around.size() / 2, MeshEdges::MostCompared, MostPairs / (around.size() + 1)});
        for (std::size_t i = 0; i < around.size(); ++i) {
            for (std::size_t way = 1; way <= reach; ++way) {
                const std::uint32_t a = around[i].face, b = around[(i + way) % around.size()].face;
                if (areRound(a, b) && !faces[a].hasNeighbour(b))
                    shape.linkFaces(a, b);
            }
        }
    }
    shape.touch();
}

void clearSmoothing(QorShape& shape)
{
    if (dropNeighbours(shape))
        shape.touch();
}

void smoothUniverseShapes(QorUniverse& universe, float angle, bool mergeFirst)
{
    for (QorShape& shape : universe.shapes) {
        if (mergeFirst)
            mergeTriangles(shape);
        autoSmooth(shape, angle);
    }
}

} // namespace qorin
