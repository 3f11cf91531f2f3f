// The shadows on one face of a tile. What throws them is looked for once for all of the face, and what each of
// those faces throws has straight edges on the screen.
#pragma once

#include "render/frame_data.h"
#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

// Whether a sun reaches the part of a face that lies in the tile. Where only some of it is dark, the face gets
// the outlines of the shadows.
FaceShade findShade(const FrameData& frame, const TilePlace& tile, std::uint32_t sun, std::int32_t number,
                    TileMemory& memory);

// How a shadow lies in a cell.
struct OutlineFit {
    bool isOutside;
    unsigned edges; // that go through the cell, a bit for each

    OutlineFit(const ShadowOutline& outline, CellPlace cell)
    {
        const F8 x = load(outline.x), y = load(outline.y),
                 middle = x * (cell.x + HalfCell) + (y * (cell.y + HalfCell) + load(outline.c)),
                 reach = (abs(x) + abs(y)) * CellReach;
        isOutside = bits(middle < -reach) != 0;
        edges = bits(middle < reach);
    }
};

} // namespace qorin::QORIN_LEVEL
