#include "render/kernels/blocks.h"
#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

// Goes the way of a whole tile, so that it finds what the tile shows.
bool pickSurface(const FrameData& frame, int x, int y, TileMemory& memory, PickedSurface& surface)
{
    const int column = x % TileSize, row = y % TileSize;
    const TilePlace place = placeTile(frame.view, x - column, y - row);
    TileVisibility<SampleGrid::PlainGroups> visibility(frame.view, frame.samples, nullptr, memory, place);
    visibility.begin();
    const PlacedGroup& shapes = *frame.shapes.groups;
    for (std::uint32_t i = 0; i < shapes.count; ++i)
        visibility.enterShape(shapes.shapes[i], shapes.rectangles[i].nearest, {column, row, column, row});

    const int group = row % CellSize, lane = column % CellSize;
    const std::int32_t face = MixedCells<SampleGrid::PlainGroups>::facesAt(memory.seen, row / CellSize,
                                                                           column / CellSize, group)[lane];
    if (face == TileCells::Empty)
        return false;
    SampleBlock& block = memory.block;
    block.count = 1;
    block.laneCount = 8;
    block.shape = surface.shape = memory.seen.runs[face].shape;
    const auto cell = placeCell(row / CellSize, column / CellSize);
    for (int i = 0; i < block.laneCount; ++i) {
        block.faces[i] = face;
        block.tileX[i] = cell.x + frame.samples.x[group][lane];
        block.tileY[i] = cell.y + frame.samples.y[group][lane];
    }
    placeBlock(frame, place, memory.seen.runs.data(), block);
    surface.point[0] = block.x[0];
    surface.point[1] = block.y[0];
    surface.point[2] = block.z[0];
    surface.normal[0] = block.normalX[0];
    surface.normal[1] = block.normalY[0];
    surface.normal[2] = block.normalZ[0];
    return true;
}

} // namespace qorin::QORIN_LEVEL
