// From the colours of a tile's samples to the pixels of the picture.
#pragma once

#include "render/kernels/lanes.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class PixelWriter {
public:
    // `left` and `bottom` are the tile's place in the picture, in pixels.
    PixelWriter(const FrameData& frame, const TileMemory& memory, int left, int bottom)
        : frame_(frame),
          memory_(memory),
          left_(left),
          bottom_(bottom)
    {
    }

    // A pixel is the mean of its samples, none of which counts as more than white.
    void writeCell(int row, int column) const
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

private:
    std::uint32_t toByte(float light) const
    {
        const float level = light * 4095;
        return frame_.tones[level > 0 ? level < 4095 ? static_cast<int>(level) : 4095 : 0];
    }

    const FrameData& frame_;
    const TileMemory& memory_;
    const int left_, bottom_;
};

} // namespace qorin::QORIN_LEVEL
