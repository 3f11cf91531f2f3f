// What a drawing holds of what a scene can show, as the file says it: blocks, and in them what lies on each
// layer. Names are the file's own bytes, and live as long as these.
#pragma once

#include "core/vect_math.h"

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace qorin {

// Flat things are drawn in a plane of their own, and grow out of it by their thickness.
struct DXFExtrudedEntity {
    float thickness = 0;
    Mat3 axes; // of the plane; the last one points out of it
};

// Around the outline. The last two are one in a triangle.
using DXFCorners = std::array<Vect3, 4>;

struct DXFFace {
    DXFCorners corners;
};

struct DXFSolid : DXFExtrudedEntity {
    DXFCorners corners;
};

struct DXFLine : DXFExtrudedEntity {
    Vect3 start, end; // unlike all others, not in the plane but in the world
};

struct DXFCircle : DXFExtrudedEntity {
    Vect3 center;
    float radius = 0;
};

struct DXFArc : DXFCircle {
    float startAngle = 0, endAngle = 0; // counter-clockwise from the first to the second, in radians
};

// Where a width is not given, it is negative, and that of the polyline counts.
struct DXFVertex {
    Vect3 position;
    float startWidth = -1, endWidth = -1; // of the band from here to the next vertex
};

// A line, or one of two kinds of mesh.
struct DXFPolyline : DXFExtrudedEntity {
    enum Flag : std::uint32_t { Closed = 1, PolygonMesh = 16, ClosedInN = 32, PolyfaceMesh = 64 };
    bool is(Flag flag) const { return flags & flag; }

    std::uint32_t flags = 0;
    float startWidth = 0, endWidth = 0;
    std::uint32_t countM = 0, countN = 0; // of a polygon mesh, whose vertices form a grid
    std::vector<DXFVertex> vertices{};

    // Of a polyface mesh: the numbers of their vertices, from 1 on. 0 is none.
    std::vector<std::array<std::uint32_t, 4>> faces{};
};

// What lies on one layer of a block.
struct DXFLayerEntities {
    std::size_t layer = 0;
    std::vector<DXFFace> faces;
    std::vector<DXFSolid> solids;
    std::vector<DXFLine> lines;
    std::vector<DXFCircle> circles;
    std::vector<DXFArc> arcs;
    std::vector<DXFPolyline> polylines;
};

struct DXFBlock;

// A block that is shown inside another one.
struct DXFInsert {
    std::string_view blockName;
    Vect3 position, scales; // both in the plane of the axes
    float rotation = 0;     // in radians, about the last axis
    Mat3 axes;
    DXFBlock* block = nullptr; // known when the whole file has been read
};

struct DXFBlock {
    std::string_view name;
    bool isDrawing = false; // and not a part that is there to be inserted
    Vect3 basePoint{};      // lies where the block is inserted
    std::vector<DXFLayerEntities> layers{};
    std::vector<DXFInsert> inserts{};
    bool isInserted = false;

    // How much larger the drawing shows it at most; known when the blocks are linked.
    float scale = 0, heightScale = 0;

    bool isEmpty() const { return layers.empty() && inserts.empty(); }

    // Then the block is one mesh, which gets its material where it is inserted.
    bool hasSingleLayer() const { return layers.size() == 1 && inserts.empty(); }
};

struct DXFDrawing {
    std::vector<std::string_view> layers; // names
    std::vector<DXFBlock> blocks;
};

} // namespace qorin
