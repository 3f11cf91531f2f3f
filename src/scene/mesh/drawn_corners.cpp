#include "scene/mesh/drawn_corners.h"

#include "scene/mesh/mesh_tangents.h"
#include "scene/mesh/point_cells.h"

#include <algorithm>
#include <numeric>

namespace qorin {

DrawnCorners::DrawnCorners(const QorShape& shape)
    : shape_(shape),
      normals_(cornerNormals(shape, faceNormals(shape))),
      tangents_(shape.hasTexCoords() ? vertexTangents(shape) : std::vector<Vect3>())
{
    VertexPlaces places = findPlaces(shape.getVertices());
    places_ = std::move(places.ofVertex);
    positions_.resize(places.count);
    for (std::size_t i = 0; i < places_.size(); ++i)
        positions_[places_[i]] = shape.getVertices()[i].position;
    joinTips();
}

Vect2 DrawnCorners::texCoordOf(const ShapeCorner& corner) const
{
    return shape_.getVertices()[vertexOf(corner)].texCoord.value_or(Vect2());
}

std::uint32_t DrawnCorners::vertexOf(const ShapeCorner& corner) const
{
    return shape_.getFaces()[corner.face].vertices[corner.corner];
}

// Faces whose corners meet in a point come with a point for each, when a program has cut off the tip of a
// cone and left nothing of it. An edge between such points has no direction that anybody could rely on, so
// they are one here, for all faces.
void DrawnCorners::joinTips()
{
    std::vector<std::uint32_t> joined; // with each place, another one or itself
    const auto find = [&](std::uint32_t place) {
        while (joined[place] != place)
            place = joined[place] = joined[joined[place]];
        return place;
    };
    for (const ShapeFace& face : shape_.getFaces()) {
        const std::optional<std::size_t> corner = findTip(face);
        if (!corner)
            continue;
        if (joined.empty()) {
            joined.resize(positions_.size());
            std::iota(joined.begin(), joined.end(), 0);
        }
        joined[find(places_[face.vertices[*corner]])] = find(places_[face.vertexAfter(*corner)]);
    }
    if (!joined.empty())
        for (std::uint32_t& place : places_)
            place = find(place);
}

// The only edge of a quadrilateral that is nothing beside the others. A rod has two, and keeps them.
std::optional<std::size_t> DrawnCorners::findTip(const ShapeFace& face) const
{
    if (face.count != 4)
        return {};
    float lengths[4];
    for (std::size_t i = 0; i < 4; ++i)
        lengths[i] = length(positions_[places_[face.vertexAfter(i)]] - positions_[places_[face.vertices[i]]]);
    const float limit = 1e-5f * *std::max_element(lengths, lengths + 4);
    const auto isShort = [limit](float size) { return size < limit; };
    if (std::count_if(lengths, lengths + 4, isShort) != 1)
        return {};
    return std::find_if(lengths, lengths + 4, isShort) - lengths;
}

} // namespace qorin
