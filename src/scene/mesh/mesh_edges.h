// The edges of a mesh by the points that they join, and so which faces meet along an edge or at a point.
//
// Finding an edge costs the same in a small and in a large mesh, and hardly more where thousands of faces
// meet.
#pragma once

#include "scene/mesh/point_cells.h"

namespace qorin {

class MeshEdges {
public:
    // An edge of a face, which runs from its start to its end with the corners of the face.
    struct Edge {
        std::uint32_t end, face;
    };

    // More faces than this at one edge or point are no surface any more, or the tip of a very fine one.
    // Whoever compares the faces there in pairs looks no further than so many faces on, for the cost to stay
    // bounded.
    static constexpr std::size_t MostCompared = 100;

    // The points are the vertices of the mesh, or else places where several of them may lie.
    explicit MeshEdges(const QorShape& shape);
    MeshEdges(const QorShape& shape, const VertexPlaces& places);

    std::size_t countPoints() const { return firsts_.size() - 1; }

    // A face has one edge that starts at each of its corners, so these are the faces around a point. They are
    // ordered by the ends of the edges, and those between two points by their faces.
    std::span<const Edge> from(std::uint32_t start) const
    {
        return {edges_.data() + firsts_[start], edges_.data() + firsts_[start + 1]};
    }
    // The faces around a point in their own order.
    std::vector<Edge> facesAround(std::uint32_t start) const;
    std::span<const Edge> between(std::uint32_t start, std::uint32_t end) const;

    // The position of an edge among all of them.
    std::size_t position(const Edge& edge) const { return static_cast<std::size_t>(&edge - edges_.data()); }
    std::size_t count() const { return edges_.size(); }

private:
    std::vector<std::size_t> firsts_; // for each point its first edge; and the end of the last one's
    std::vector<Edge> edges_;
};

} // namespace qorin
