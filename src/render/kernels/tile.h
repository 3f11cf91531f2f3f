// What all need who work on a tile: where things lie in it, and room in its lists. Places are pixels from the
// middle of the tile.
#pragma once

#include "render/kernels/vectors.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

// From the middle of a tile to its sides.
constexpr float HalfTile = TileSize / 2;

// The middle of a tile in the picture.
struct TilePlace {
    float x, y;
};
QORIN_INLINE TilePlace placeTile(const FrameView& view, int left, int bottom)
{
    return {static_cast<float>(left + TileSize / 2) - static_cast<float>(view.width) / 2 + view.middleX,
            static_cast<float>(bottom + TileSize / 2) - static_cast<float>(view.height) / 2};
}

// The lower left corner of a cell.
struct CellPlace {
    float x, y;
};
QORIN_INLINE CellPlace placeCell(int row, int column)
{
    return {static_cast<float>(column * CellSize) - HalfTile, static_cast<float>(row * CellSize) - HalfTile};
}

// The pixels of a tile that something touches, from its lower left corner, both ends included.
struct TileRect {
    int left, bottom, right, top;
};

// Of a tile that lies there in the picture. The shapes of a strip all touch its rows.
QORIN_INLINE bool touchesTile(const StripShape& shape, int left)
{
    return shape.right >= left && shape.left < left + TileSize;
}
QORIN_INLINE TileRect rectInTile(const StripShape& shape, int left, int bottom)
{
    const auto inside = [](int place) { return place < 0 ? 0 : place >= TileSize ? TileSize - 1 : place; };
    return {inside(shape.left - left), inside(shape.bottom - bottom), inside(shape.right - left),
            inside(shape.top - bottom)};
}

// The key of a face at eight places.
QORIN_INLINE F8 keyAt(const FacePlanes& face, F8 x, F8 y)
{
    return face.keyX * x + (face.keyY * y + face.keyC);
}

// Keys that differ by less are the same.
template <class T>
QORIN_INLINE T toleranceOf(const FrameView& view, T key)
{
    return abs(key) * view.keyTolerance + view.keySlack;
}

// Where two faces are equally near, the scene says which one is seen, so that nothing flickers.
QORIN_INLINE bool comesFirst(const SeenTile& seen, std::int32_t face, std::int32_t other)
{
    const std::uint64_t order = seen.runs[face].shape->order, otherOrder = seen.runs[other].shape->order;
    return order < otherOrder || (order == otherOrder && face < other);
}

// Null for what lies in no shadow, or where nobody has looked for any.
QORIN_INLINE const ShadedShape* findShaded(const SeenTile& seen, std::int32_t face)
{
    const std::uint32_t shape = face == TileCells::Empty ? 0 : seen.runs[face].shapeNumber;
    return shape < seen.shadows.ownShapeCount
               ? nullptr
               : seen.shadows.shapes.data() + (shape - seen.shadows.ownShapeCount);
}

// The number of a face as it came into the tile, before there were shadows on it.
QORIN_INLINE std::int32_t withoutShadows(const SeenTile& seen, std::int32_t face)
{
    const ShadedShape* const shaded = findShaded(seen, face);
    return shaded ? face - shaded->step : face;
}

// The shape of what a sample shows, from 1 on, whatever shadows it lies in. The background is a shape of its
// own.
QORIN_INLINE std::int32_t shapeOf(const SeenTile& seen, std::int32_t face)
{
    if (face == TileCells::Empty)
        return 0;
    const ShadedShape* const shaded = findShaded(seen, face);
    return static_cast<std::int32_t>(shaded ? shaded->shape : seen.runs[face].shapeNumber) + 1;
}

} // namespace qorin::QORIN_LEVEL
