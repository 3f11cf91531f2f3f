#include "scene/mesh/mesh_lines.h"

#include "scene/mesh/point_cells.h"
#include "scene/qor_shape.h"

#include <algorithm>
#include <tuple>

namespace qorin {

namespace {

// An edge of one face. What two faces have in common is the same but for the direction.
struct FaceEdge {
    std::uint32_t places[2], vertices[2]; // the lower number first
    std::uint32_t face;
    bool isReversed;

    auto getPlaces() const { return std::tie(places[0], places[1]); }
    auto getVertices() const { return std::tie(vertices[0], vertices[1]); }
    bool operator<(const FaceEdge& other) const
    {
        return std::tie(places[0], places[1], vertices[0], vertices[1], face) <
               std::tie(other.places[0], other.places[1], other.vertices[0], other.vertices[1], other.face);
    }
};

std::vector<FaceEdge> collectEdges(const QorShape& shape, const VertexPlaces& places)
{
    std::vector<FaceEdge> edges;
    for (std::uint32_t i = 0; i < shape.getFaces().size(); ++i) {
        const ShapeFace& face = shape.getFaces()[i];
        for (std::size_t corner = 0; corner < face.count; ++corner) {
            const std::uint32_t from = face.vertices[corner], to = face.vertexAfter(corner);
            const auto [low, high] = std::minmax(places.ofVertex[from], places.ofVertex[to]);
            if (low != high)
                edges.push_back({{low, high}, {std::min(from, to), std::max(from, to)}, i, from > to});
        }
    }
    std::sort(edges.begin(), edges.end());
    return edges;
}

} // namespace

MeshLines::MeshLines(const QorShape& shape)
{
    const VertexPlaces places = findPlaces(shape.getVertices());
    points.resize(places.count);
    for (std::size_t i = 0; i < places.ofVertex.size(); ++i)
        points[places.ofVertex[i]] = shape.getVertices()[i].position;

    const std::vector<FaceEdge> edges = collectEdges(shape, places);
    const FaceEdge *atPlaces = nullptr, *atVertices = nullptr; // the first edge there
    for (const FaceEdge& edge : edges) {
        if (!atPlaces || edge.getPlaces() != atPlaces->getPlaces()) {
            atPlaces = &edge;
            lines.push_back({edge.places[0], edge.places[1], 0});
        }
        if (!atVertices || edge.getVertices() != atVertices->getVertices())
            atVertices = &edge;
        // Faces that meet as they should run along their edge in opposite directions.
        if (edge.isReversed == atVertices->isReversed)
            ++lines.back().weight;
    }
}

} // namespace qorin
