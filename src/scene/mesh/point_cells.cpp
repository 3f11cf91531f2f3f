#include "scene/mesh/point_cells.h"

#include <bit>

namespace qorin {

namespace {

std::size_t hashOf(double x, double y, double z)
{
    std::uint64_t hash = 0;
    for (const double value : {x, y, z}) {
        // + 0 makes one number of the two zeros.
        hash = (hash ^ std::bit_cast<std::uint64_t>(value + 0.0)) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
}

// Nothing times what is infinite or no number is not 0.
bool isFinite(const Vect3& point) { return dot(point, {}) == 0; }

bool areNear(const Vect3& a, const Vect3& b, double tolerance)
{
    const double x = double(a.x) - b.x, y = double(a.y) - b.y, z = double(a.z) - b.z;
    return x * x + y * y + z * z <= tolerance * tolerance;
}

// Equal points need no cells. A large mesh would mostly wait for the table to come from memory, so each slot
// is called for some vertices before its turn.
VertexPlaces findEqualPlaces(const std::vector<ShapeVertex>& vertices)
{
    constexpr std::size_t Ahead = 16;
    std::vector<std::size_t> hashes;
    hashes.reserve(vertices.size() + Ahead);
    for (const ShapeVertex& vertex : vertices)
        hashes.push_back(hashOf(vertex.position.x, vertex.position.y, vertex.position.z));
    hashes.resize(vertices.size() + Ahead);

    constexpr std::uint32_t None = 0xFFFFFFFF;
    struct Slot {
        std::uint32_t hash = 0, vertex = None; // the first one at its place
    };
    std::vector<Slot> slots(std::bit_ceil(2 * vertices.size() + 1)); // at least half of them stay empty
    const std::size_t mask = slots.size() - 1;

    VertexPlaces places;
    places.ofVertex.reserve(vertices.size());
    const auto addPlace = [&] { places.ofVertex.push_back(static_cast<std::uint32_t>(places.count++)); };
    for (std::uint32_t i = 0; i < vertices.size(); ++i) {
        __builtin_prefetch(&slots[hashes[i + Ahead] & mask], 1);
        const Vect3& point = vertices[i].position;
        if (!isFinite(point)) {
            addPlace();
            continue;
        }
        const auto hash = static_cast<std::uint32_t>(hashes[i] >> 32);
        std::size_t at = hashes[i] & mask;
        while (slots[at].vertex != None &&
               (slots[at].hash != hash || vertices[slots[at].vertex].position != point))
            at = (at + 1) & mask;
        if (slots[at].vertex != None) {
            places.ofVertex.push_back(places.ofVertex[slots[at].vertex]);
        } else {
            slots[at] = {hash, i};
            addPlace();
        }
    }
    return places;
}

} // namespace

PointCells::PointCells(double tolerance) : tolerance_(tolerance), cellSize_(4 * tolerance), slots_(64, None)
{
}

PointCells::Cell PointCells::cellOf(const Vect3& point, double shift) const
{
    if (cellSize_ == 0)
        return {point.x, point.y, point.z};
    const auto cell = [&](float value) { return std::floor((value + shift) / cellSize_); };
    return {cell(point.x), cell(point.y), cell(point.z)};
}

std::uint32_t& PointCells::slotOf(const Cell& cell)
{
    return slots_[hashOf(cell.x, cell.y, cell.z) & (slots_.size() - 1)];
}

std::uint32_t PointCells::findIn(const Cell& cell, const Vect3& point)
{
    std::uint32_t place = slotOf(cell);
    while (place != None && !areNear(places_[place].point, point, tolerance_))
        place = places_[place].next;
    return place;
}

std::uint32_t PointCells::placeOf(const Vect3& point)
{
    if (!isFinite(point)) {
        places_.push_back({point, None});
        return static_cast<std::uint32_t>(places_.size() - 1);
    }
    // The point's surroundings reach into the next cell on each axis where it lies close to the border.
    const Cell low = cellOf(point, -tolerance_), high = cellOf(point, tolerance_);
    const int crossed = (low.x != high.x) + 2 * (low.y != high.y) + 4 * (low.z != high.z);
    for (int way = 0; way < 8; ++way) {
        if (way & ~crossed)
            continue;
        const Cell cell{way & 1 ? high.x : low.x, way & 2 ? high.y : low.y, way & 4 ? high.z : low.z};
        if (const std::uint32_t place = findIn(cell, point); place != None)
            return place;
    }
    return addPlace(point);
}

std::uint32_t PointCells::addPlace(const Vect3& point)
{
    if (places_.size() >= slots_.size())
        widenTable();
    std::uint32_t& slot = slotOf(cellOf(point, 0));
    places_.push_back({point, slot});
    return slot = static_cast<std::uint32_t>(places_.size() - 1);
}

void PointCells::widenTable()
{
    slots_.assign(2 * slots_.size(), None);
    for (std::uint32_t i = 0; i < places_.size(); ++i) {
        if (!isFinite(places_[i].point))
            continue;
        std::uint32_t& slot = slotOf(cellOf(places_[i].point, 0));
        places_[i].next = slot;
        slot = i;
    }
}

VertexPlaces findPlaces(const std::vector<ShapeVertex>& vertices, double tolerance)
{
    if (tolerance == 0)
        return findEqualPlaces(vertices);
    PointCells cells(tolerance);
    VertexPlaces places;
    places.ofVertex.reserve(vertices.size());
    for (const ShapeVertex& vertex : vertices)
        places.ofVertex.push_back(cells.placeOf(vertex.position));
    places.count = cells.getCount();
    return places;
}

double weldingTolerance(const Box3& box)
{
    const Vect3 size = box.size();
    const double diagonal = std::hypot(double(size.x), double(size.y), double(size.z));
    return std::isfinite(diagonal) ? 1e-5 * diagonal : 0;
}

} // namespace qorin
