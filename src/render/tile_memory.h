// What one worker needs to draw a tile. One stage after the other works on it. Each writes what stands on its
// line, and reads what stands above:
//
//     StripShapes    what may be seen in a strip of tiles            pickShapes
//     SeenTile       which face is seen at each sample               TileVisibility
//                    the same, where dark parts are faces, too       TileShadows
//     ColorMemory    what colour the samples have                    PlainCells, TileShader
//                    the same with smooth edges                      CellRefiner
//
// Whoever colours has ColorMemory alone, and what is seen only to be read. Where that needs the face of each
// sample, TileVisibility::openForColors writes them down before. Between the stages, tests check what they
// rely on: see check_tile.h.
#pragma once

#include "core/aligned.h"
#include "render/frame_data.h"
#include "render/plain_face.h"
#include "render/sample_block.h"
#include "render/seen_tile.h"

namespace qorin {

// The rays from a light to 64 samples, in groups of eight: see ShadowRays.
struct alignas(32) RayBundle {
    static constexpr int Groups = 8, Samples = 8 * Groups;

    float x[Samples], y[Samples], z[Samples];
    float ownX[Samples], ownY[Samples], ownZ[Samples]; // where the mesh may hide them on which they end
    float sides[4][Groups]; // of what the light sees of each group: see ShadowRays::Reach
    // A bit for each sample: lit as far as one knows, hidden by the own mesh if at all, and on a surface that
    // looks away from the light.
    std::uint8_t lit[Groups], own[Groups], averted[Groups];
};

// Up to eight places on one shape to which rays go from a sun: samples of a cell, or NarrowPlaces on a face
// that has none.
struct RayPlaces {
    std::uint32_t next; // of the same shape; 0 at the end
    std::int16_t cell, group;
    std::uint8_t lanes, dark; // a bit for each
    std::int32_t narrow = 0;  // the number of the narrow face, which has no group; 0 for samples
};

// A face of the present cluster that may be seen.
struct FaceCandidate {
    std::uint32_t face;
    std::int32_t range; // the first column and row of pixels, and the last ones, a byte for each
    float highestKey;
    bool isLong, isNarrow;
};

// Some pixels of a tile: for each cell, by its row and column, a bit for each pixel of its eight rows.
struct TilePixels {
    std::uint8_t rows[CellsAcross][CellsAcross][CellSize];
};

// One sample that is to be coloured.
struct SampleEntry {
    std::int32_t place;  // of its colour
    std::int32_t sample; // of the tile
    std::int32_t face;
};

// Where a transparent layer's colours begin, for the samples of a whole cell, and which of them it has.
struct BlendedLayer {
    std::int32_t firstSample, firstPlace;
    std::uint8_t samples[SampleGrid::RefinedGroups];
};

// What may be seen in a strip of tiles, with its rectangle in the picture.
struct StripShape {
    std::int16_t left, bottom, right, top;
    float nearest;
    const PlacedShape* shape;
};

// The nearest first. The tiles of a strip share them.
struct StripShapes {
    explicit StripShapes(TileBudget& budget) : opaque(budget), transparent(budget), unsorted(budget) {}

    TileArray<StripShape> opaque, transparent;
    TileArray<StripShape> unsorted; // while these are put in order
};

// What TileVisibility needs to find out what is seen. TileShadows keeps the keys right where narrow faces are
// still to get samples.
struct VisibilityMemory {
    VisibilityMemory(TileBudget& budget, std::uint32_t sampleCount);

    // Of the keys in each cell: none is lower, and none is higher.
    alignas(32) float farthest[CellsAcross][CellsAcross], nearest[CellsAcross][CellsAcross];
    std::uint8_t isStale[CellsAcross]; // a bit for each cell whose farthest key may have risen
    TileArray<float> keys;             // of the samples of mixed cells

    // The points of one cluster in the tile's own space, as x, y, z and w; and where they are seen, with
    // their keys.
    static constexpr int MostPoints = 4 * DrawnMesh::MostFaces + 8;
    alignas(32) float points[MostPoints][4], places[MostPoints][4];
    FaceCandidate candidates[DrawnMesh::MostFaces];
};

// What TileShadows needs while it looks at one sun.
struct SunSearch {
    SunSearch(TileBudget& budget, std::uint32_t sampleCount);

    // Of each shape, the first of its faces in the present shadow, and of those that are unclear; 0 for none.
    TileArray<std::uint32_t> firstDark, firstUnclear;
    TileArray<RayPlaces> rayPlaces;          // number 0 stands for none
    TileArray<std::uint32_t> firstRayPlaces; // of each shape
    AlignedVector<RayBundle> rays;           // as many as there can be for one shape
};

// The colours of what is seen, and what it takes to find them.
struct ColorMemory {
    ColorMemory(TileBudget& budget, std::uint32_t sampleCount, const SeenTile& tile,
                TileArray<SampleLayer>& transparent, SampleBlock& samples);

    const SeenTile& seen;
    TileArray<SampleLayer>& layers; // which TileShader uses up, so they are no part of what is seen

    TileArray<PlainFace> plainFaces;    // number 0 stands for none, and 1 for the background
    TileArray<std::uint32_t> faceLooks; // for each run, its plain face; 0 as long as nobody has asked
    TileArray<FaceColor> faceColors;    // for each run

    // Samples by face. The colours are those of the tile's samples, then those of its layers, which also
    // have what they let through.
    TileArray<std::uint32_t> faceEnds;
    TileArray<SampleEntry> entries, sortedEntries;
    TileArray<BlendedLayer> blendedLayers; // of a cell, the farthest first
    TileArray<float> colors[3], transmissions[3];
    TileArray<float> sums[3]; // of the colours of the same samples, in tiles that are drawn several times
    SampleBlock& block;
};

struct TileMemory {
    TileMemory(int samplesPerPixel, const WorkLimit& limit);

    TileBudget budget;
    StripShapes shapes{budget};
    SeenTile seen;
    TileArray<SampleLayer> layers{budget}; // what is seen through; number 0 stands for none
    VisibilityMemory visibility;
    SunSearch sunSearch;
    SampleBlock block; // samples of one shape that are looked at together
    ColorMemory coloring;
};

} // namespace qorin
