#include "scene/mesh/mesh_edges.h"

#include <algorithm>
#include <numeric>

namespace qorin {

namespace {

VertexPlaces eachAtItsOwn(const std::vector<ShapeVertex>& vertices)
{
    VertexPlaces places{std::vector<std::uint32_t>(vertices.size()), vertices.size()};
    std::iota(places.ofVertex.begin(), places.ofVertex.end(), 0);
    return places;
}

} // namespace

MeshEdges::MeshEdges(const QorShape& shape) : MeshEdges(shape, eachAtItsOwn(shape.getVertices())) {}

MeshEdges::MeshEdges(const QorShape& shape, const VertexPlaces& places) : firsts_(places.count + 1)
{
    for (const ShapeFace& face : shape.getFaces())
        for (const std::uint32_t vertex : face.corners())
            ++firsts_[places.ofVertex[vertex] + 1];
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());

    edges_.resize(firsts_.back());
    std::vector<std::size_t> free = firsts_;
    for (std::uint32_t i = 0; i < shape.getFaces().size(); ++i) {
        const ShapeFace& face = shape.getFaces()[i];
        for (std::size_t corner = 0; corner < face.count; ++corner) {
            const std::uint32_t start = places.ofVertex[face.vertices[corner]];
            edges_[free[start]++] = {places.ofVertex[face.vertexAfter(corner)], i};
        }
    }
    for (std::size_t point = 0; point < places.count; ++point)
        std::sort(
            edges_.begin() + static_cast<std::ptrdiff_t>(firsts_[point]),
            edges_.begin() + static_cast<std::ptrdiff_t>(firsts_[point + 1]),
            [](const Edge& a, const Edge& b) { return a.end != b.end ? a.end < b.end : a.face < b.face; });
}

std::vector<MeshEdges::Edge> MeshEdges::facesAround(std::uint32_t start) const
{
    std::vector<Edge> around(from(start).begin(), from(start).end());
    std::sort(around.begin(), around.end(), [](const Edge& a, const Edge& b) { return a.face < b.face; });
    return around;
}

std::span<const MeshEdges::Edge> MeshEdges::between(std::uint32_t start, std::uint32_t end) const
{
    const std::span<const Edge> edges = from(start);
    const auto first =
        std::partition_point(edges.begin(), edges.end(), [end](const Edge& edge) { return edge.end < end; });
    const auto last =
        std::partition_point(first, edges.end(), [end](const Edge& edge) { return edge.end == end; });
    return {first, last};
}

} // namespace qorin
