#include "render/kernels/kernels.h"
#include "render/kernels/refine_cells.h"
#include "render/kernels/tile_shader.h"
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
          place_(placeTile(frame.view, left_, bottom_))
    {
    }

    void paint()
    {
        constexpr std::uint8_t None[CellsAcross] = {};
        draw(frame_.samples, None);
        if (frame_.refinement.isOn)
            refine();
        PixelWriter<Groups>(frame_, memory_, left_, bottom_).write();
    }

private:
    void draw(const SampleGrid& samples, const std::uint8_t (&leftOut)[CellsAcross])
    {
        TileVisibility<Groups> visibility(frame_.view, samples, memory_, place_.x, place_.y);
        for (int row = 0; row < CellsAcross; ++row)
            visibility.leaveOut(row, leftOut[row]);
        // What is opaque hides what is transparent, so that comes last.
        enterAll(visibility, false);
        enterAll(visibility, true);
        TileShader<Groups>(frame_, samples, place_, visibility, memory_).shade();
    }

    void refine()
    {
        CellRefiner<Groups> refiner(frame_.refinement, memory_);
        if (!refiner.findCells())
            return;
        for (const SampleGrid& samples : frame_.refinement.samples) {
            draw(samples, refiner.leftOut());
            refiner.addPass();
        }
    }

    void enterAll(TileVisibility<Groups>& visibility, bool transparent)
    {
        for (std::uint32_t i = 0; i < frame_.shapes.count; ++i)
            if (frame_.shapes.shapes[i]->isTransparent == transparent)
                enter(visibility, i);
    }

    void enter(TileVisibility<Groups>& visibility, std::uint32_t number)
    {
        const PlacedList& shapes = frame_.shapes;
        const auto inside = [](int place) {
            return place < 0 ? 0 : place >= TileSize ? TileSize - 1 : place;
        };
        const int left = shapes.left[number] - left_, right = shapes.right[number] - left_,
                  bottom = shapes.bottom[number] - bottom_, top = shapes.top[number] - bottom_;
        if (right >= 0 && left < TileSize && top >= 0 && bottom < TileSize)
            visibility.enterShape(*shapes.shapes[number], shapes.nearest[number],
                                  {inside(left), inside(bottom), inside(right), inside(top)});
    }

    const FrameData& frame_;
    TileMemory& memory_;
    const int left_, bottom_;
    const TilePlace place_;
};

void drawTiles(const FrameData& frame, int row, int firstColumn, int count, TileMemory& memory)
{
    for (int column = firstColumn; column < firstColumn + count; ++column) {
        if (frame.samples.groups == SampleGrid::PlainGroups)
            TilePainter<SampleGrid::PlainGroups>(frame, row, column, memory).paint();
        else
            TilePainter<SampleGrid::RefinedGroups>(frame, row, column, memory).paint();
    }
}

} // namespace

extern const Kernels kernels{findRectangle, drawTiles, pickSurface};

} // namespace qorin::QORIN_LEVEL
