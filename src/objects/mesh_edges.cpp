#include "objects/mesh_edges.h"

#include <algorithm>
#include <numeric>

namespace qorin {

namespace {

std::vector<std::uint32_t> eachItself(std::size_t count)
{
    std::vector<std::uint32_t> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

} // namespace

MeshEdges::MeshEdges(const QorShape& shape)
    : MeshEdges(shape, eachItself(shape.getVertices().size()), shape.getVertices().size())
{
}

MeshEdges::MeshEdges(const QorShape& shape, const std::vector<std::uint32_t>& pointOfVertex,
                     std::size_t points)
    : firsts_(points + 1)
{
    for (const ShapeFace& face : shape.getFaces())
        for (const std::uint32_t vertex : face.corners())
            ++firsts_[pointOfVertex[vertex] + 1];
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());

    edges_.resize(firsts_.back());
    std::vector<std::size_t> free = firsts_;
    for (std::uint32_t i = 0; i < shape.getFaces().size(); ++i) {
        const ShapeFace& face = shape.getFaces()[i];
        for (std::size_t corner = 0; corner < face.count; ++corner) {
            const std::uint32_t start = pointOfVertex[face.vertices[corner]];
            edges_[free[start]++] = {pointOfVertex[face.vertexAfter(corner)], i};
        }
    }
    for (std::size_t point = 0; point < points; ++point)
        std::sort(
            edges_.begin() + static_cast<std::ptrdiff_t>(firsts_[point]),
            edges_.begin() + static_cast<std::ptrdiff_t>(firsts_[point + 1]),
            [](const Edge& a, const Edge& b) { return a.end != b.end ? a.end < b.end : a.face < b.face; });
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
