// The shadows on one face of a tile. What throws them is looked for once for all of the face, and what each
// of those faces throws has straight edges on the screen.
#pragma once

#include "render/frame_data.h"
#include "render/kernels/sample_sets.h"

namespace qorin::QORIN_LEVEL {

// Whether a sun reaches the part of a face that lies in the tile. Where only some of it is dark, the face
// gets the outlines of the shadows.
FaceShade findOutlines(const FrameData& frame, const TilePlace& tile, std::uint32_t sun, std::int32_t number,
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

// Which of eight places lie within some of its edges.
QORIN_INLINE I8 areWithin(const ShadowOutline& outline, unsigned edges, F8 x, F8 y)
{
    I8 within = allInts(-1);
    for (; edges; edges &= edges - 1) {
        const int edge = __builtin_ctz(edges);
        within &= outline.x[edge] * x + (outline.y[edge] * y + outline.c[edge]) >= 0.0f;
    }
    return within;
}

// Which samples of a cell lie in the shadows on a face, as it came into the tile, that a sun leaves there.
// False where nobody knows their outlines.
template <int Count>
bool findDarkSamples(const SeenTile& seen, std::int32_t face, std::uint8_t sun, const SampleSets<Count>& sets,
                     CellPlace cell, I8 (&dark)[Count])
{
    for (I8& set : dark)
        set = I8{};
    bool areKnown = false;
    std::int32_t next = seen.shadows.faces[face].outlines;
    while (next) {
        const ShadowOutline& outline = seen.shadows.outlines[next];
        next = outline.next;
        if (outline.sun != sun)
            continue;
        areKnown = true;
        const OutlineFit fit(outline, cell);
        if (fit.isOutside)
            continue;
        I8 own[Count];
        for (I8& set : own)
            set = allInts(-1);
        for (unsigned left = fit.edges; left; left &= left - 1) {
            const int edge = __builtin_ctz(left);
            sets.cut(sets.makeSide(outline.x[edge], outline.y[edge], outline.c[edge]), cell, own);
        }
        for (int i = 0; i < Count; ++i)
            dark[i] |= own[i];
    }
    return areKnown;
}

} // namespace qorin::QORIN_LEVEL
