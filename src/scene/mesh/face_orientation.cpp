#include "scene/mesh/face_orientation.h"

#include "scene/mesh/mesh_edges.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

// Goes from face to face over their common edges. An edge that two faces run along in the same direction
// tells that one of them has to be turned.
class Orientation {
public:
    explicit Orientation(const QorShape& shape)
        : faces_(shape.getFaces()),
          edges_(shape),
          states_(faces_.size(), Unseen),
          crossed_(edges_.count())
    {
        for (std::uint32_t point = 0; point < edges_.countPoints(); ++point)
            for (const MeshEdges::Edge& edge : edges_.facesAround(point))
                orientPiece(edge.face);
    }

    bool hasToTurn(std::size_t face) const { return states_[face] == Turned; }

private:
    enum State : char { Unseen, Kept, Turned };

    void orientPiece(std::uint32_t first)
    {
        reach(first, Kept);
        while (!reached_.empty()) {
            const ShapeFace& face = faces_[reached_.back()];
            const State state = states_[reached_.back()];
            reached_.pop_back();
            for (std::size_t corner = 0; corner < face.count; ++corner) {
                const std::uint32_t start = face.vertices[corner], end = face.vertexAfter(corner);
                if (start == end)
                    continue;
                cross(edges_.between(end, start), state);
                cross(edges_.between(start, end), state == Kept ? Turned : Kept);
            }
        }
    }

    // All faces along an edge are reached at once, so nobody need look there again.
    void cross(std::span<const MeshEdges::Edge> along, State state)
    {
        if (along.empty() || crossed_[edges_.position(along.front())])
            return;
        crossed_[edges_.position(along.front())] = true;
        for (const MeshEdges::Edge& edge : along)
            reach(edge.face, state);
    }

    void reach(std::uint32_t face, State state)
    {
        if (states_[face] != Unseen)
            return;
        states_[face] = state;
        reached_.push_back(face);
    }

    const std::vector<ShapeFace>& faces_;
    const MeshEdges edges_;
    std::vector<State> states_;
    std::vector<bool> crossed_; // for the first of the edges between two points
    std::vector<std::uint32_t> reached_;
};

} // namespace

void unifyNormals(QorShape& shape)
{
    const Orientation orientation(shape);
    for (std::size_t i = 0; i < shape.getFaces().size(); ++i)
        if (orientation.hasToTurn(i))
            shape.editFaces()[i].reverse();
    shape.touch();
}

void unifyUniverseNormals(QorUniverse& universe)
{
    for (QorShape& shape : universe.shapes)
        unifyNormals(shape);
}

} // namespace qorin
