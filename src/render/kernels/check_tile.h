// What the stages of a tile hand on to each other, as sentences that hold behind each of them. Whoever works
// on a stage may lean on those of the ones before, and has to keep its own:
//
//     checkSeen        each sample has the number of a face           TileVisibility
//     checkSun         one sun has made faces dark                    TileShadows
//     checkShadows     all of them have                               TileShadows
//     checkColors      each sample of a cell has its light            PlainCells, TileShader
//     checkSmoothed    the edges in a cell are smooth                 CellRefiner
//
// A sentence that does not hold ends the program: see tile_checks.h, which also tells when there are checks.
// The fault is in the class on the right, or in what it calls. No sentence tells whether a colour is the
// right one: for that, PlainFacesTest and others compare pictures.
#pragma once

#include "render/frame_data.h"
#include "render/kernels/tile.h"
#include "render/tile_checks.h"

namespace qorin::QORIN_LEVEL {

// A tile that is drawn with these samples, but for some cells, a bit for each of a row.
struct CheckedTile {
    const FrameData& frame;
    const SampleGrid& samples;
    const TilePlace& place;
    const TileMemory& memory;
    const std::uint8_t (&leftOut)[CellsAcross];
};

// For each cell a number that would hardly be the same if any of its samples showed another face.
struct ShownFaces {
    std::uint32_t cells[CellsAcross][CellsAcross];
};

// The range of the light in a cell, for each channel.
struct LightBounds {
    float lowest[3], highest[3];
};

// Notes what is shown, for checkShadows.
void checkSeen(const CheckedTile& tile, ShownFaces& shown);
// `sun` as in FaceRun::shadows.
void checkSun(const CheckedTile& tile, std::uint8_t sun);
void checkShadows(const CheckedTile& tile, const ShownFaces& shown);
// Before the light is limited to what a pixel can show. Null where all pixels are wanted.
void checkColors(const CheckedTile& tile, int row, int column, const TilePixels* wanted);
void findLight(const CheckedTile& tile, int row, int column, LightBounds& bounds);
void checkSmoothed(const CheckedTile& tile, int row, int column, const LightBounds& before);

} // namespace qorin::QORIN_LEVEL
