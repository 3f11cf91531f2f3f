// From the colours of a tile's samples to the pixels of the picture. No sample counts as more than white.
#pragma once

#include "render/kernels/pixels.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class PixelWriter {
public:
    // `left` and `bottom` are the tile's place in the picture, in pixels.
    PixelWriter(const FrameData& frame, TileMemory& memory, int left, int bottom)
        : frame_(frame),
          memory_(memory),
          left_(left),
          bottom_(bottom)
    {
    }

    // Sends for the tile's part of the picture, which was last read by another processor. It comes while one
    // finds out what is seen there, and no store has to wait for it.
    __attribute__((always_inline)) void fetch() const
    {
        constexpr int LinePixels = 16;
        const int right = left_ + TileSize < frame_.view.width ? left_ + TileSize : frame_.view.width,
                  top = bottom_ + TileSize < frame_.view.height ? bottom_ + TileSize : frame_.view.height;
        for (int y = bottom_ > 0 ? bottom_ : 0; y < top; ++y)
            for (int x = left_ > 0 ? left_ : 0; x < right; x += LinePixels)
                __builtin_prefetch(pixelAt(frame_, x, y), 1);
    }

    // Some cells are in the picture already: a bit for each of a row.
    void write(const std::uint8_t (&areDone)[CellsAcross]) const
    {
        if (frame_.eye != Eye::Only)
            mixChannels();
        if (PixelSamples == 4 && frame_.filter)
            return writeFiltered();
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                if (!(areDone[row] >> column & 1))
                    writeCell(row, column);
    }

    // A pixel is the mean of its samples.
    void writeCell(int row, int column) const
    {
        const int left = left_ + column * CellSize, bottom = bottom_ + row * CellSize;
        const int width = frame_.view.width - left < CellSize ? frame_.view.width - left : CellSize,
                  height = frame_.view.height - bottom < CellSize ? frame_.view.height - bottom : CellSize;
        const int first = (row * CellsAcross + column) * Groups * 8;
        for (int y = 0; y < height; ++y) {
            const auto light = [&](int channel) {
                const float* const samples =
                    memory_.colors[channel].items + first + y * CellSize * PixelSamples;
                if constexpr (PixelSamples == 1)
                    return load(samples);
                const Columns four = toColumns(samples);
                return (min(four.x, all(1)) + min(four.y, all(1)) + min(four.z, all(1)) +
                        min(four.w, all(1))) *
                       0.25f;
            };
            const I8 pixels = toPixels(frame_, {light(0), light(1), light(2)});
            if (width == CellSize && frame_.eye == Eye::Only) {
                std::memcpy(pixelAt(frame_, left, bottom + y), &pixels, sizeof pixels);
                continue;
            }
            for (int x = 0; x < width; ++x)
                put(left + x, bottom + y, static_cast<std::uint32_t>(pixels[x]));
        }
    }

private:
    static constexpr int PixelSamples = Groups / CellSize;

    // For glasses that show each eye its own colours: both get the brightness. The right one sees green less
    // well through its filter than blue.
    void mixChannels() const
    {
        constexpr float GreenShare = 0.85f;
        float* const red = memory_.colors[0].items;
        float* const green = memory_.colors[1].items;
        float* const blue = memory_.colors[2].items;
        for (int i = 0; i < Groups * 8 * CellsAcross * CellsAcross; i += 8) {
            const F8 light = load(red + i) * 0.3f + (load(green + i) * 0.59f + load(blue + i) * 0.11f);
            store(red + i, light);
            store(green + i, light * GreenShare);
            store(blue + i, light);
        }
    }

    // A pixel is the weighted sum of its own four samples and the twelve around them.
    void writeFiltered() const
    {
        constexpr int SamplesAcross = 2 * TileSize;
        int columns[SamplesAcross], rows[SamplesAcross];
        for (int i = 0; i < SamplesAcross; ++i) {
            const int pixel = i / 2;
            columns[i] = pixel / CellSize * CellSize * CellSize * 4 + pixel % CellSize * 4 + i % 2;
            rows[i] = pixel / CellSize * CellsAcross * CellSize * CellSize * 4 +
                      pixel % CellSize * CellSize * 4 + i % 2 * 2;
        }
        const int border = frame_.tileBorder;
        // Beyond its edge the picture goes on as it ends there.
        const auto inside = [](int sample, int first, int pixels) {
            const int lowest = -2 * first, highest = 2 * (pixels - first) - 1;
            return sample < lowest ? lowest : sample > highest ? highest : sample;
        };
        for (int y = border; y < TileSize - border && bottom_ + y < frame_.view.height; ++y) {
            for (int x = border; x < TileSize - border && left_ + x < frame_.view.width; ++x) {
                int places[16];
                for (int i = 0; i < 16; ++i)
                    places[i] = columns[inside(2 * x - 1 + i % 4, left_, frame_.view.width)] +
                                rows[inside(2 * y - 1 + i / 4, bottom_, frame_.view.height)];
                float light[3]{};
                for (int channel = 0; channel < 3; ++channel) {
                    for (int i = 0; i < 16; ++i) {
                        const float sample = memory_.colors[channel].items[places[i]];
                        light[channel] += (sample < 1 ? sample : 1) * frame_.filter[i];
                    }
                }
                put(left_ + x, bottom_ + y, toPixel(frame_, light[0], light[1], light[2]));
            }
        }
    }

    void put(int x, int y, std::uint32_t pixel) const
    {
        std::uint8_t* const target = pixelAt(frame_, x, y);
        if (frame_.eye != Eye::Only) {
            const std::uint32_t mine = frame_.eye == Eye::LeftOfTwo ? 0x00FF0000 : 0xFF00FFFF;
            std::uint32_t old;
            std::memcpy(&old, target, sizeof old);
            pixel = (pixel & mine) | (old & ~mine);
        }
        std::memcpy(target, &pixel, sizeof pixel);
    }

    const FrameData& frame_;
    TileMemory& memory_;
    const int left_, bottom_;
};

} // namespace qorin::QORIN_LEVEL
