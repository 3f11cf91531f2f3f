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
        enterAll(memory_.opaqueShapes);
        enterAll(memory_.transparentShapes);
        TileShader<Groups>(frame_, place_, visibility_, memory_).shade();
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                writeCell(row, column);
    }

private:
    void enterAll(const TileArray<StripShape>& shapes)
    {
        const auto inside = [](int place) {
            return place < 0 ? 0 : place >= TileSize ? TileSize - 1 : place;
        };
        for (std::uint32_t i = 0; i < shapes.count; ++i) {
            const StripShape& shape = shapes.items[i];
            const int left = shape.left - left_, right = shape.right - left_;
            if (right >= 0 && left < TileSize)
                visibility_.enterShape(*shape.shape, shape.nearest,
                                       {inside(left), inside(shape.bottom - bottom_), inside(right),
                                        inside(shape.top - bottom_)});
        }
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

// Sixteen shapes at once.
void pickShapes(const PlacedList& shapes, int left, int bottom, int right, int top, TileMemory& memory)
{
    using Shorts = std::int16_t __attribute__((vector_size(32)));
    const auto load = [](const std::int16_t* from) {
        Shorts values;
        std::memcpy(&values, from, sizeof values);
        return values;
    };
    memory.opaqueShapes.count = memory.transparentShapes.count = 0;
    for (std::uint32_t first = 0; first < shapes.count; first += 16) {
        const Shorts touches = (load(shapes.left + first) <= static_cast<std::int16_t>(right)) &
                               (load(shapes.right + first) >= static_cast<std::int16_t>(left)) &
                               (load(shapes.bottom + first) <= static_cast<std::int16_t>(top)) &
                               (load(shapes.top + first) >= static_cast<std::int16_t>(bottom));
        __m128i halves[2];
        std::memcpy(halves, &touches, sizeof halves);
        auto found = static_cast<unsigned>(_mm_movemask_epi8(_mm_packs_epi16(halves[0], halves[1])));
        for (; found; found &= found - 1) {
            const std::uint32_t i = first + static_cast<std::uint32_t>(__builtin_ctz(found));
            if (i >= shapes.count)
                break;
            TileArray<StripShape>& list =
                shapes.shapes[i]->isTransparent ? memory.transparentShapes : memory.opaqueShapes;
            makeRoom(list, 1);
            list.items[list.count++] = {shapes.left[i], shapes.bottom[i],  shapes.right[i],
                                        shapes.top[i],  shapes.nearest[i], shapes.shapes[i]};
        }
    }
}

void drawTiles(const FrameData& frame, int row, int firstColumn, int count, TileMemory& memory)
{
    pickShapes(frame.shapes, firstColumn * TileSize, row * TileSize, (firstColumn + count) * TileSize - 1,
               (row + 1) * TileSize - 1, memory);
    for (int column = firstColumn; column < firstColumn + count; ++column) {
        if (frame.samples.groups == SampleGrid::PlainGroups)
            TilePainter<SampleGrid::PlainGroups>(frame, row, column, memory).paint();
        else
            TilePainter<SampleGrid::RefinedGroups>(frame, row, column, memory).paint();
    }
}

} // namespace

extern const Kernels kernels{findRectangle, looksAway, drawTiles};

} // namespace qorin::QORIN_LEVEL
