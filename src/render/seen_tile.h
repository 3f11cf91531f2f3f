// What a tile shows: which face is seen at each sample, and where the suns do not reach.
//
// A tile is 64 x 64 pixels, in cells of 8 x 8. Most cells are covered by one face as a whole; only where an
// edge runs through one do its samples have keys and faces of their own. Positions in a tile are pixels from
// its middle: numbers stay small, so that faces which share an edge leave no gap there.
//
// What is called a face here is its number in SeenTile::runs, and not that in its mesh. Its key tells how
// near it is: see frame_records.h.
#pragma once

#include "render/frame_data.h"
#include "render/tile_array.h"

namespace qorin {

inline constexpr int CellSize = 8, CellsAcross = 8, TileSize = CellSize * CellsAcross;

// From the middle of a cell to its sides. What lies farther out than its reach is not in it, however numbers
// were rounded.
inline constexpr float HalfCell = CellSize / 2, CellReach = HalfCell + 0.01f;

// The cells of a tile, by row and column.
struct TileCells {
    // Several faces are seen in a mixed cell, and in a shared one, where each of them is a FaceShare.
    enum : std::int32_t { Empty = 0, Mixed = -1, Shared = -2 };

    std::int32_t face[CellsAcross][CellsAcross];    // of the whole cell
    std::uint8_t entries[CellsAcross][CellsAcross]; // how many faces got samples, up to 255

    // An odd number, or the first shares of many cells would compete for the same lines of the cache. Of
    // short faces there are soon so many that it takes less to look at the samples.
    static constexpr int MostShares = 31, MostWithShort = 15;
    static constexpr std::uint8_t NoShares = 0xFF;     // where the cell's samples say more than they do
    std::uint8_t shareCount[CellsAcross][CellsAcross]; // not set where one face is seen, or none

    // What a mixed cell showed as a whole before, and then the first faces that got samples.
    static constexpr int MostEntered = 64;
    std::int32_t entered[CellsAcross][CellsAcross][MostEntered];
    std::int32_t layer[CellsAcross][CellsAcross];  // the last of what one sees through, from 1 on
    std::int32_t narrow[CellsAcross][CellsAcross]; // and of the narrow faces
};

// A face that is seen in a part of a cell. Each row of pixels has a byte for each of a pixel's four samples,
// and there a bit for each pixel in which that sample shows the face.
struct alignas(32) FaceShare {
    std::int32_t samples[CellSize];
    std::int32_t face;
    float keyX, keyY, keyC;
    const PlacedShape* shape;
};

// A face that lies between the samples of a cell. Only those that sharp pixels get later will show it.
struct NarrowFace {
    std::int32_t next; // in the same cell; 0 at the end
    std::int32_t face;
    std::uint8_t pixels[CellSize]; // where, a bit for each of a row
};

// A part of a face that lies in the shadow of another one, as the screen shows it: the inner side of all
// these lines, where x * x' + y * y' + c >= 0. Where there are fewer, some have everything on it.
struct alignas(32) ShadowOutline {
    static constexpr int Lines = 8;
    float x[Lines], y[Lines], c[Lines];
    std::int32_t next; // of the same face; 0 at the end
    std::uint8_t sun;  // as in FaceRun::shadows
};

// What is known of the shadows on a face. There are outlines where only some of it lies in the shadow of a
// sun. Where that is not so simple, rays go to its samples.
enum class FaceShade : std::uint8_t { Unknown, Lit, Dark, Divided, ByRays };
struct FaceShadows {
    std::int32_t outlines; // the first one; 0 for none
    FaceShade shade;       // of the sun that is looked at
};

// Faces of a shape that lie in shadows, and are a shape of their own for the tile.
struct ShadedShape {
    std::uint32_t shape; // that they belong to
    std::int32_t step;   // from the number of a face there to that of the same one here
};

// A transparent face in front of some samples of a cell.
struct SampleLayer {
    std::int32_t next; // in the same cell; 0 at the end
    std::int32_t face;
    std::uint8_t samples[SampleGrid::RefinedGroups]; // a bit for each, by group
};

// The shadows of suns, once a tile has looked for them. What lies in one is a face of its own: shapes of such
// faces come behind all others.
struct KnownShadows {
    explicit KnownShadows(TileBudget& budget) : shapes(budget), faces(budget), outlines(budget) {}

    bool areKnown = false;
    std::uint32_t ownShapeCount = 0; // without these shapes
    TileArray<ShadedShape> shapes;
    TileArray<FaceShadows> faces;      // without those of these shapes
    TileArray<ShadowOutline> outlines; // number 0 stands for none

    // A bit for each cell whose samples know of shadows, and its shares do not.
    std::uint8_t hasShadedSamples[CellsAcross];
};

// What a tile shows.
struct SeenTile {
    SeenTile(TileBudget& budget, std::uint32_t sampleCount);

    TileArray<FaceRun> runs;            // number 0 stands for no face
    TileArray<std::uint32_t> firstRuns; // of each shape, and behind the last one
    std::uint32_t shapeCount = 0;

    TileCells cells;
    FaceShare shares[CellsAcross][CellsAcross][TileCells::MostShares];
    // Of each sample its run, one cell after the other. Not set where a cell has only one.
    TileArray<std::int32_t> samples;
    TileArray<NarrowFace> narrowFaces; // number 0 stands for none

    KnownShadows shadows;
};

} // namespace qorin
