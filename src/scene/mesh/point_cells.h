// Finds the points that lie at one place: equal ones, or those no farther apart than a tolerance.
//
//     PointCells places(0.001);
//     if (places.placeOf(point) == shape.getVertices().size()) // seen for the first time
//         shape.addVertex(point);
//
// Space is divided into cells a few tolerances wide, which are found by a hash. A cell holds few places,
// however many points come, so a point costs the same among a hundred and among a million.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

class PointCells {
public:
    explicit PointCells(double tolerance = 0);

    // The number of the first place that is near enough. A new place gets the next number, from 0 on. A point
    // with a coordinate that is no number has a place of its own.
    std::uint32_t placeOf(const Vect3& point);

    std::size_t getCount() const { return places_.size(); }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    struct Cell {
        double x, y, z;
    };
    struct Place {
        Vect3 point;
        std::uint32_t next; // in the same slot of the table
    };

    Cell cellOf(const Vect3& point, double shift) const;
    std::uint32_t& slotOf(const Cell& cell);
    std::uint32_t findIn(const Cell& cell, const Vect3& point);
    std::uint32_t addPlace(const Vect3& point);
    void widenTable();

    const double tolerance_, cellSize_;
    std::vector<Place> places_;
    std::vector<std::uint32_t> slots_; // as many as a power of two
};

// Where the vertices of a mesh lie, by the numbers of the places.
struct VertexPlaces {
    std::vector<std::uint32_t> ofVertex;
    std::size_t count = 0; // of the places
};
VertexPlaces findPlaces(const std::vector<ShapeVertex>& vertices, double tolerance = 0);

// Vertices nearer to each other than this are the same but for rounding.
double weldingTolerance(const Box3& box);

} // namespace qorin
