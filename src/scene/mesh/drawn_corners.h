// The faces that a drawn mesh is made of while it is built, and what their corners have.
#pragma once

#include "scene/mesh/mesh_normals.h"

#include <array>
#include <optional>
#include <vector>

namespace qorin {

// A corner of a face of the shape.
struct ShapeCorner {
    std::uint32_t face;
    std::uint8_t corner;

    bool operator==(const ShapeCorner&) const = default;
};

// Its corners come from one face of the shape, or from several that were joined. A triangle names its last
// one twice.
struct DrawnFace {
    std::array<ShapeCorner, 4> corners;
    Vect3 center, normal;

    bool isTriangle() const { return corners[3] == corners[2]; }
};

class DrawnCorners {
public:
    explicit DrawnCorners(const QorShape& shape);

    // Corners that lie in one place have one number, however many vertices the shape has there.
    std::uint32_t placeOf(const ShapeCorner& corner) const { return places_[vertexOf(corner)]; }
    std::size_t countPlaces() const { return positions_.size(); }
    const Vect3& positionAt(std::uint32_t place) const { return positions_[place]; }
    const Vect3& positionOf(const ShapeCorner& corner) const { return positions_[placeOf(corner)]; }

    bool haveTexCoords() const { return !tangents_.empty(); }
    Vect2 texCoordOf(const ShapeCorner& corner) const;
    const Vect3& tangentOf(const ShapeCorner& corner) const { return tangents_[vertexOf(corner)]; }

    bool haveNormals() const { return !normals_.empty(); } // not when nothing is smoothed
    const Vect3& normalOf(const ShapeCorner& corner) const { return normals_[corner.face][corner.corner]; }

private:
    std::uint32_t vertexOf(const ShapeCorner& corner) const;
    void joinTips();
    std::optional<std::size_t> findTip(const ShapeFace& face) const;

    const QorShape& shape_;
    std::vector<std::uint32_t> places_; // of the vertices
    std::vector<Vect3> positions_;      // of the places
    std::vector<CornerNormals> normals_;
    std::vector<Vect3> tangents_; // of the vertices
};

} // namespace qorin
