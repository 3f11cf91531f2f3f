// What one worker needs to draw a tile. One stage after the other works on it, and each hands on a struct
// that the next ones read:
//
//     StripShapes    what may be seen in a strip of tiles            pickShapes
//     SeenTile       which face is seen at each sample               TileVisibility
//       KnownShadows where suns do not reach; dark parts are faces   TileShadows
//     ColorMemory    what colour the samples have                    PlainCells, TileShader
//                    the same with smooth edges                      CellRefiner
//
// Whoever colours has ColorMemory alone, and what is seen only to be read. Between the stages, tests check
// what they rely on: see check_tile.h.
//
// A tile is 64 x 64 pixels, in cells of 8 x 8. Most cells are covered by one face as a whole; only where an
// edge runs through one do its samples have keys and faces of their own. Positions in a tile are pixels from
// its middle: numbers stay small, so that faces which share an edge leave no gap there.
#pragma once

#include "core/aligned.h"
#include "os/large_vector.h"
#include "render/frame_data.h"
#include "render/plain_face.h"
#include "render/sample_block.h"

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

// A transparent face in front of some samples of a cell.
struct SampleLayer {
    std::int32_t next; // in the same cell; 0 at the end
    std::int32_t face;
    std::uint8_t samples[SampleGrid::RefinedGroups]; // a bit for each, by group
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

class WorkLimit;

// What the lists of one worker take of the memory that all have together.
class TileBudget {
public:
    explicit TileBudget(const WorkLimit& limit) : limit_(limit) {}
    ~TileBudget();
    TileBudget(const TileBudget&) = delete;
    TileBudget& operator=(const TileBudget&) = delete;

    void take(std::size_t bytes); // throws when there is no more

private:
    const WorkLimit& limit_;
    std::size_t taken_ = 0;
};

// A list that is filled anew for each tile. Who has it as a constant reads it only.
template <class T>
class TileArray {
public:
    explicit TileArray(TileBudget& budget) : budget_(budget) {}

    [[gnu::always_inline]] T& operator[](auto place) { return items_[place]; }
    [[gnu::always_inline]] const T& operator[](auto place) const { return items_[place]; }
    [[gnu::always_inline]] T* data() { return items_; }
    [[gnu::always_inline]] const T* data() const { return items_; }

    // For as many more. Items may lie elsewhere afterwards.
    [[gnu::always_inline]] void makeRoom(std::uint32_t more)
    {
        if (count + more > capacity_)
            grow(more);
    }

    std::uint32_t count = 0;

private:
    void grow(std::uint32_t more); // which kernels do not do by themselves

    T* items_ = nullptr;
    std::uint32_t capacity_ = 0;
    LargeVector<T> memory_;
    TileBudget& budget_;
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
    TileArray<std::int32_t>
        samples; // their runs, one cell after the other; not set where a cell has only one
    TileArray<NarrowFace> narrowFaces; // number 0 stands for none

    KnownShadows shadows;
};

// What TileVisibility needs to find that out, and nobody else.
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
    TileArray<SampleLayer>& layers; // which are used up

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
