// From the colours of a tile's samples to the pixels of the picture.
#pragma once

#include "render/kernels/pixels.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class PixelWriter {
public:
    // `left` and `bottom` are the tile's place in the picture, in pixels.
    PixelWriter(const FrameData& frame, ColorMemory& memory, int left, int bottom)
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

    // Makes of the light from the scene what the eye gets of it, which is never more than white. It comes
    // once a cell has all its light, and before anybody compares or mixes samples: glass may dim what is too
    // bright, and glasses for both eyes add up the channels.
    void limitLight(int row, int column) const
    {
        if (PixelSamples == 1 && frame_.eye == Eye::Only)
            return; // pixels have the same limit
        const int first = (row * CellsAcross + column) * Groups * 8;
        float* const red = memory_.colors[0].data() + first;
        float* const green = memory_.colors[1].data() + first;
        float* const blue = memory_.colors[2].data() + first;
        for (int i = 0; i < Groups * 8; i += 8) {
            Vector<F8> light = load(red + i, green + i, blue + i);
            if (frame_.eye != Eye::Only)
                light = mixChannels(light);
            store(red + i, green + i, blue + i,
                  {min(light.x, all(1)), min(light.y, all(1)), min(light.z, all(1))});
        }
    }

    // Some cells are in the picture already: a bit for each of a row.
    void write(const std::uint8_t (&areDone)[CellsAcross]) const
    {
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
                    memory_.colors[channel].data() + first + y * CellSize * PixelSamples;
                if constexpr (PixelSamples == 1)
                    return load(samples);
                const Columns four = toColumns(samples);
                return (four.x + four.y + four.z + four.w) * 0.25f;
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
    static Vector<F8> mixChannels(const Vector<F8>& light)
    {
        constexpr float GreenShare = 0.85f;
        const F8 brightness = light.x * 0.3f + (light.y * 0.59f + light.z * 0.11f);
        return {brightness, brightness * GreenShare, brightness};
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
                    for (int i = 0; i < 16; ++i)
                        light[channel] += memory_.colors[channel][places[i]] * frame_.filter[i];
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
    ColorMemory& memory_;
    const int left_, bottom_;
};

} // namespace qorin::QORIN_LEVEL
