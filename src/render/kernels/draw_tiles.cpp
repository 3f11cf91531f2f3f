// Draws the tiles of a frame. What a cell shows decides who gives it its colours, and who smooths its edges
// in a refined frame. The first line that fits holds:
//
//     a whole tile of fine meshes in one colour   PlainCells, one sample a pixel   FacetSmoother
//     something transparent                       TileShader, over the others      CellRefiner: drawn again
//     one plain face                              PlainCells                       -
//     few plain faces                             PlainCells                       CellFaces
//     many that hardly differ                     PlainCells                       the mean of four samples
//     many, or round ones                         PlainCells                       EdgeSmoother
//     anything else                               TileShader                       EdgeSmoother
//
// Plain is what has no more than colours, pictures and highlights, in the quick light or that of a few suns:
// see plain_faces.h. Shadows of these are faces by then: see tile_shadows.h.
#include "render/kernels/check_tile.h"
#include "render/kernels/kernels.h"
#include "render/kernels/plain_cells.h"
#include "render/kernels/refine_cells.h"
#include "render/kernels/smooth_facets.h"
#include "render/kernels/strip_shapes.h"
#include "render/kernels/tile_shader.h"
#include "render/kernels/tile_shadows.h"
#include "render/kernels/tile_visibility.h"
#include "render/kernels/write_pixels.h"

namespace qorin::QORIN_LEVEL {

bool findRectangle(const FrameView& view, const PlacedShape& shape, const Box3& box,
                   PixelRectangle& rectangle);
bool pickSurface(const FrameData& frame, int x, int y, TileMemory& memory, PickedSurface& surface);

namespace {

// One tile: what is seen in it, its colours, and its pixels.
template <int Groups>
class TilePainter {
public:
    TilePainter(const FrameData& frame, int row, int column, TileMemory& memory)
        : frame_(frame),
          memory_(memory),
          left_(column * frame.tileStep - frame.tileBorder),
          bottom_(row * frame.tileStep - frame.tileBorder),
          place_(placeTile(frame.view, left_, bottom_)),
          refiner_(frame, memory.coloring),
          writer_(frame, memory.coloring, left_, bottom_)
    {
    }

    // All but some cells, a bit for each of a row.
    void paint(const SampleGrid& samples, const std::uint8_t (&leftOut)[CellsAcross])
    {
        writer_.fetch();
        std::memcpy(arePainted_, leftOut, sizeof arePainted_);
        draw(samples, leftOut, nullptr);
        if constexpr (Groups == SampleGrid::RefinedGroups)
            if (frame_.refinement.isOn)
                refine();
        writer_.write(arePainted_);
    }

private:
    // Or only some pixels in some of the cells, once more.
    void draw(const SampleGrid& samples, const std::uint8_t (&leftOut)[CellsAcross], const TilePixels* wanted)
    {
        const bool isFirst = !wanted,
                   hasMore = isFirst && frame_.refinement.isOn && Groups == SampleGrid::RefinedGroups;
        TileVisibility<Groups> visibility(frame_.view, samples, hasMore ? frame_.refinement.samples : nullptr,
                                          memory_, place_);
        visibility.begin();
        for (int row = 0; row < CellsAcross; ++row)
            visibility.leaveOut(row, leftOut[row]);
        // What is opaque hides what is transparent, so that comes last.
        enterAll(visibility, memory_.shapes.opaque);
        enterAll(visibility, memory_.shapes.transparent);

        const CheckedTile checked{frame_, samples, place_, memory_, leftOut};
        ShownFaces shown;
        if (TileChecks::areOn)
            checkSeen(checked, shown);
        if (frame_.hasPlainFaces && frame_.realLights && frame_.realLights->casters.levelCount > 0) {
            TileShadows<Groups>(frame_, samples, place_, memory_).divide(leftOut);
            if (TileChecks::areOn)
                checkShadows(checked, shown);
        }

        std::uint8_t haveOpaque[CellsAcross];
        std::memcpy(haveOpaque, leftOut, sizeof haveOpaque);
        const bool canPaint = isFirst && frame_.eye == Eye::Only && !frame_.filter;
        if (!frame_.hasPlainFaces)
            visibility.openAll();
        if (!frame_.hasPlainFaces || !colorPlainCells(samples, canPaint, haveOpaque, visibility))
            TileShader<Groups>(frame_, samples, place_, memory_.coloring).shade(leftOut, haveOpaque, wanted);
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                if (!((leftOut[row] | arePainted_[row]) >> column & 1))
                    limitLight(row, column, wanted);
    }

    // True when that was all.
    bool colorPlainCells(const SampleGrid& samples, bool canPaint, std::uint8_t (&areDone)[CellsAcross],
                         TileVisibility<Groups>& visibility)
    {
        PlainCells<Groups> cells(frame_, samples, place_, memory_.coloring);
        bool isAll = true;
        for (int row = 0; row < CellsAcross; ++row) {
            if (areDone[row] == 0xFF)
                continue;
            if (canPaint && !areDone[row] && cells.paintRow(row, partOf(row, 0, CellsAcross))) {
                arePainted_[row] = areDone[row] = 0xFF;
                continue;
            }
            for (int column = 0; column < CellsAcross; ++column) {
                const unsigned bit = 1u << column;
                if (areDone[row] & bit)
                    continue;
                const bool hasLayers = memory_.seen.cells.layer[row][column], isOpen = canPaint && !hasLayers;
                const bool isPainted = isOpen && cells.paint(row, column, partOf(row, column, 1));
                if (!isPainted)
                    visibility.openForColors(row, column);
                const bool isDone = isPainted || cells.color(row, column);
                // As long as its colours are at hand.
                if (isOpen && isDone && !isPainted)
                    finishCell(row, column);
                arePainted_[row] = static_cast<std::uint8_t>(arePainted_[row] | (isOpen && isDone ? bit : 0));
                areDone[row] = static_cast<std::uint8_t>(areDone[row] | (isDone ? bit : 0));
                isAll &= isDone && !hasLayers;
            }
        }
        return isAll;
    }

    PicturePart partOf(int row, int firstColumn, int columns) const
    {
        const auto within = [](int size, int most) { return size < 0 ? 0 : size < most ? size : most; };
        const int left = left_ + firstColumn * CellSize, bottom = bottom_ + row * CellSize;
        return {pixelAt(frame_, left, bottom), within(frame_.view.width - left, columns * CellSize),
                within(frame_.view.height - bottom, CellSize)};
    }

    // Only for cells without layers, which are never drawn again.
    void finishCell(int row, int column)
    {
        limitLight(row, column, nullptr);
        if constexpr (Groups == SampleGrid::RefinedGroups)
            if (frame_.refinement.isOn)
                smooth(row, column);
        writer_.writeCell(row, column);
    }

    void limitLight(int row, int column, const TilePixels* wanted)
    {
        if (TileChecks::areOn)
            checkColors(coloredTile(), row, column, wanted);
        writer_.limitLight(row, column);
    }

    void smooth(int row, int column)
    {
        LightBounds before;
        if (TileChecks::areOn)
            findLight(coloredTile(), row, column, before);
        refiner_.smooth(row, column);
        if (TileChecks::areOn)
            checkSmoothed(coloredTile(), row, column, before);
    }

    CheckedTile coloredTile() const
    {
        const bool isRefined = Groups == SampleGrid::RefinedGroups;
        return {frame_, isRefined ? frame_.samples : frame_.centers, place_, memory_, arePainted_};
    }

    void refine()
    {
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                if (!(arePainted_[row] >> column & 1))
                    smooth(row, column);
        if (!refiner_.isAnyLeft())
            return;
        for (const SampleGrid& samples : frame_.refinement.samples) {
            draw(samples, refiner_.leftOut(), &refiner_.pixels());
            refiner_.addPass();
        }
    }

    void enterAll(TileVisibility<Groups>& visibility, const TileArray<StripShape>& shapes)
    {
        // In long aisles thousands of shapes lie behind the first ones. Only those of the tile count: where
        // something is hidden may not depend on how long its strip is.
        constexpr std::uint32_t ShapesPerLook = 16, ShapesPerTimeLook = 256;
        std::uint32_t entered = 0;
        for (std::uint32_t i = 0; i < shapes.count; ++i) {
            const StripShape& shape = shapes[i];
            if (!touchesTile(shape, left_))
                continue;
            if (++entered % ShapesPerLook == 0 &&
                visibility.hidesAll(shape.nearest + abs(shape.nearest) * SortingStep))
                return;
            visibility.enterShape(*shape.shape, shape.nearest, rectInTile(shape, left_, bottom_));
            if (entered % ShapesPerTimeLook == 0)
                lookAtTime(frame_);
        }
    }

    const FrameData& frame_;
    TileMemory& memory_;
    const int left_, bottom_;
    const TilePlace place_;
    CellRefiner refiner_;
    PixelWriter<Groups> writer_;
    std::uint8_t arePainted_[CellsAcross] = {}; // cells that are finished, a bit for each of a row
};

// Whether a tile of a refined frame shows nothing but parts of large meshes whose faces are so small that it
// takes the way of FacetSmoother. Their colours have to be plain, since pictures and the shadows of lamps
// change within a face, too.
bool showsFineMeshes(const FrameData& frame, int left, const TileMemory& memory)
{
    if (!frame.hasPlainFaces || !frame.hasPlainTones || !frame.samples.isRegular || frame.filter ||
        frame.eye != Eye::Only)
        return false;
    for (std::uint32_t i = 0; i < memory.shapes.transparent.count; ++i)
        if (touchesTile(memory.shapes.transparent[i], left))
            return false;
    // In pixels. Large ones mostly meet at sharp edges, and of the smallest ones hardly any has a sample.
    constexpr std::int64_t LargestFace = 1024, FacesInSmallest = 4;
    std::int64_t pixels = 0, faces = 0;
    for (std::uint32_t i = 0; i < memory.shapes.opaque.count; ++i) {
        const StripShape& part = memory.shapes.opaque[i];
        if (!touchesTile(part, left))
            continue;
        const PlacedShape& shape = *part.shape;
        if (shape.clusterCount == shape.mesh->clusterCount || shape.reachesNear ||
            showsPicture(frame, shape) || !PlainSurface(frame, shape, 0).isPlain)
            return false;
        pixels += std::int64_t{part.right - part.left + 1} * (part.top - part.bottom + 1);
        faces += shape.mesh->clusters[shape.firstCluster].faceCount;
    }
    return faces > 0 && pixels <= LargestFace * faces && pixels * FacesInSmallest >= faces;
}

bool isEmpty(const TileMemory& memory, int left)
{
    for (const TileArray<StripShape>* const shapes : {&memory.shapes.opaque, &memory.shapes.transparent})
        for (std::uint32_t i = 0; i < shapes->count; ++i)
            if (touchesTile((*shapes)[i], left))
                return false;
    return true;
}

void drawTile(const FrameData& frame, int row, int column, TileMemory& memory)
{
    constexpr std::uint8_t None[CellsAcross] = {};
    const bool isRefined = frame.samples.groups == SampleGrid::RefinedGroups;
    const int left = column * TileSize, bottom = row * TileSize;
    if (isRefined && !showsFineMeshes(frame, left, memory))
        return TilePainter<SampleGrid::RefinedGroups>(frame, row, column, memory).paint(frame.samples, None);
    TilePainter<SampleGrid::PlainGroups>(frame, row, column, memory).paint(frame.centers, None);
    if (!isRefined)
        return;
    FacetSmoother smoother(frame, memory, left, bottom);
    smoother.smooth();
    if (!smoother.isDone())
        TilePainter<SampleGrid::RefinedGroups>(frame, row, column, memory)
            .paint(frame.samples, smoother.doneCells());
}

void drawTiles(const FrameData& frame, int row, int firstColumn, int count, std::uint32_t* colors,
               TileMemory& memory)
{
    // Overlapping tiles may reach beyond what the rectangles can say, and beyond the picture.
    const auto inside = [](int place) { return place < INT16_MAX ? place : INT16_MAX; };
    const int left = firstColumn * frame.tileStep - frame.tileBorder,
              bottom = row * frame.tileStep - frame.tileBorder;
    const PictureArea strip(left, bottom, inside(left + (count - 1) * frame.tileStep + TileSize - 1),
                            inside(bottom + TileSize - 1));
    pickShapes(frame.shapes, strip, memory);

    const PlainFace background = describeBackground(frame);
    const bool isPlain = background.isPlain && frame.hasPlainFaces && !frame.filter && frame.eye == Eye::Only;
    for (int i = 0; i < count; ++i) {
        const int column = firstColumn + i;
        const std::uint32_t color = isPlain && isEmpty(memory, column * TileSize) ? background.pixel : 0;
        // Around a scene, most tiles show the background from frame to frame.
        if (color && colors[i] == color)
            continue;
        colors[i] = 0; // if it fails
        drawTile(frame, row, column, memory);
        colors[i] = color;
    }
}

} // namespace

extern const Kernels kernels{findRectangle, looksAway, drawTiles, pickSurface};

} // namespace qorin::QORIN_LEVEL
