#include "render/kernels/kernels.h"
#include "render/kernels/tile_shader.h"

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
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                writeCell(row, column);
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

    // A pixel is the mean of its samples, none of which counts as more than white.
    void writeCell(int row, int column)
    {
        constexpr int PixelSamples = Groups / CellSize;
        const int left = left_ + column * CellSize, bottom = bottom_ + row * CellSize;
        const int width = frame_.view.width - left < CellSize ? frame_.view.width - left : CellSize,
                  height = frame_.view.height - bottom < CellSize ? frame_.view.height - bottom : CellSize;
        const int first = (row * CellsAcross + column) * Groups * 8;
        for (int y = 0; y < height; ++y) {
            std::uint8_t* const target = frame_.target + frame_.stride * (bottom + y) + left * 4;
            for (int x = 0; x < width; ++x) {
                std::uint32_t pixel = 0xFF000000;
                for (int channel = 0; channel < 3; ++channel) {
                    const float* const samples =
                        memory_.colours[channel].items + first + (y * CellSize + x) * PixelSamples;
                    float light = 0;
                    for (int i = 0; i < PixelSamples; ++i)
                        light += samples[i] < 1 ? samples[i] : 1;
                    pixel |= toByte(light / PixelSamples) << (16 - 8 * channel);
                }
                std::memcpy(target + 4 * x, &pixel, 4);
            }
        }
    }

    std::uint32_t toByte(float light) const
    {
        const float level = light * 4095;
        return frame_.tones[level > 0 ? level < 4095 ? static_cast<int>(level) : 4095 : 0];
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
