#include "render/kernels/kernels.h"
#include "render/kernels/tile_shader.h"
#include "render/kernels/write_pixels.h"

namespace qorin::QORIN_LEVEL {

bool findRectangle(const FrameView& view, const PlacedShape& shape, const Box3& box,
                   PixelRectangle& rectangle);

namespace {

// One tile: what is seen in it, its colours, and its pixels.
template <int Groups>
class TilePainter {
public:
    TilePainter(const FrameData& frame, int row, int column, TileMemory& memory)
        : frame_(frame),
          memory_(memory),
          left_(column * TileSize),
          bottom_(row * TileSize),
          place_{static_cast<float>(left_ + TileSize / 2) - static_cast<float>(frame.view.width) / 2,
                 static_cast<float>(bottom_ + TileSize / 2) - static_cast<float>(frame.view.height) / 2},
          visibility_(frame.view, frame.samples, memory, place_.x, place_.y)
    {
    }

    void paint()
    {
        // What is opaque hides what is transparent, so that comes last.
        enterAll(false);
        enterAll(true);
        TileShader<Groups>(frame_, place_, visibility_, memory_).shade();
        const PixelWriter<Groups> writer(frame_, memory_, left_, bottom_);
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                writer.writeCell(row, column);
    }

private:
    void enterAll(bool transparent)
    {
        for (std::uint32_t i = 0; i < frame_.shapes.count; ++i)
            if (frame_.shapes.shapes[i]->isTransparent == transparent)
                enter(i);
    }

    void enter(std::uint32_t number)
    {
        const PlacedList& shapes = frame_.shapes;
        const auto inside = [](int place) {
            return place < 0 ? 0 : place >= TileSize ? TileSize - 1 : place;
        };
        const int left = shapes.left[number] - left_, right = shapes.right[number] - left_,
                  bottom = shapes.bottom[number] - bottom_, top = shapes.top[number] - bottom_;
        if (right >= 0 && left < TileSize && top >= 0 && bottom < TileSize)
            visibility_.enterShape(*shapes.shapes[number], shapes.nearest[number],
                                   {inside(left), inside(bottom), inside(right), inside(top)});
    }

    const FrameData& frame_;
    TileMemory& memory_;
    const int left_, bottom_;
    const TilePlace place_;
    TileVisibility<Groups> visibility_;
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

extern const Kernels kernels{findRectangle, drawTiles};

} // namespace qorin::QORIN_LEVEL
