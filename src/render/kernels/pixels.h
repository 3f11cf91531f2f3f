// From light to the pixels of the picture, eight or one at once, and from the texels of plain faces to light.
#pragma once

#include "render/frame_data.h"
#include "render/kernels/vectors.h"
#include "render/plain_face.h"

namespace qorin::QORIN_LEVEL {

// The entry of the tone table.
QORIN_INLINE I8 toLevels(F8 light) { return truncate(clamp(light, 0, 1) * 4095.0f); }

QORIN_INLINE I8 toPixels(const FrameData& frame, const Vector<F8>& light)
{
    constexpr auto Opaque = static_cast<std::int32_t>(0xFF000000);
    if (frame.hasPlainTones) {
        const auto bytes = [](F8 channel) { return truncate(clamp(channel, 0, 1) * 255.0f + 0.5f); };
        return bytes(light.x) << 16 | bytes(light.y) << 8 | bytes(light.z) | Opaque;
    }
    const I8 levels[3]{toLevels(light.x), toLevels(light.y), toLevels(light.z)};
    I8 pixels = allInts(Opaque);
    for (int lane = 0; lane < 8; ++lane)
        for (int i = 0; i < 3; ++i)
            pixels[lane] |= frame.tones[levels[i][lane]] << (16 - 8 * i);
    return pixels;
}

QORIN_INLINE std::uint32_t toPixel(const FrameData& frame, float r, float g, float b)
{
    return static_cast<std::uint32_t>(toPixels(frame, {all(r), all(g), all(b)})[0]);
}

QORIN_INLINE std::uint8_t* pixelAt(const FrameData& frame, int x, int y)
{
    return frame.target + frame.stride * y + std::ptrdiff_t{4} * x;
}

// Eight in a row, or only the first ones where the picture ends.
QORIN_INLINE void writePixels(std::uint8_t* to, I8 pixels, int width)
{
    if (width >= 8)
        std::memcpy(to, &pixels, sizeof pixels);
    else
        std::memcpy(to, &pixels, static_cast<std::size_t>(width) * 4);
}

// The level of a picture that eight samples show, or one for each. The last column and row repeat the first
// ones, and do not count.
struct LevelOfAll {
    const std::uint8_t* from[2]; // the first row and the next one
    float columns, rows;
    std::int32_t stride;

    explicit LevelOfAll(const DrawnPicture::Level& level)
        : from{level.pixels, level.pixels + level.stride},
          columns(static_cast<float>(level.width - 1)),
          rows(static_cast<float>(level.height - 1)),
          stride(static_cast<std::int32_t>(level.stride))
    {
    }
    const std::uint8_t* at(int, int row) const { return from[row]; }
};
struct LevelLanes {
    const std::uint8_t* from[8];
    F8 columns, rows;
    I8 stride;

    LevelLanes(const DrawnPicture& picture, I8 levels)
    {
        const float* sizes[8];
        for (int lane = 0; lane < 8; ++lane) {
            const DrawnPicture::Level& level = picture.levels[levels[lane]];
            from[lane] = level.pixels;
            sizes[lane] = reinterpret_cast<const float*>(&level.width);
        }
        const Columns found = toColumns(sizes);
        columns = toFloats((I8)found.x - 1);
        rows = toFloats((I8)found.y - 1);
        stride = (I8)found.z;
    }
    const std::uint8_t* at(int lane, int row) const { return from[lane] + row * stride[lane]; }
};

// Where eight samples lie on a picture, and how much the neighbours of their texels count.
struct TexelPlaces {
    I8 offsets;
    I8 right, up; // two bytes, for the texel and the next one; 32768ths
};

constexpr int WholeWeight = 127;
constexpr float WholeTexel = 255 * WholeWeight; // what is read for a texel of 255

// From places in so many steps a texel.
constexpr int TexelBits = 12, TexelSteps = 1 << TexelBits;
template <class Level>
QORIN_INLINE TexelPlaces placeTexels(const Level& picture, I8 x, I8 y)
{
    const I8 part = x & (TexelSteps - 1),
             next = (part - (part >> 7) + 16) >> 5; // of the whole weight, rounded
    return {(y >> TexelBits) * picture.stride + (x >> TexelBits) * 3, next * 255 + WholeWeight,
            (y & (TexelSteps - 1)) << 3};
}

// Pictures on plain faces are interpolated and repeat themselves, and their places are small numbers.
template <class Level>
QORIN_INLINE TexelPlaces placeTexels(const Level& picture, F8 u, F8 v)
{
    return placeTexels(picture, truncate((u - floor(u)) * (picture.columns * float{TexelSteps})),
                       truncate((v - floor(v)) * (picture.rows * float{TexelSteps})));
}

// Eight samples as 16-bit numbers, in two vectors: blue, green, red and opacity of samples 0, 1, 4 and 5, and
// of the others.
struct SampleQuads {
    I8 low, high;

    // Of numbers for each sample, the same for all channels.
    static SampleQuads spread(I8 numbers)
    {
        const I8 twice = (numbers & 0xFFFF) | numbers << 16;
        return {__builtin_shufflevector(twice, twice, 0, 0, 1, 1, 4, 4, 5, 5),
                __builtin_shufflevector(twice, twice, 2, 2, 3, 3, 6, 6, 7, 7)};
    }

    // Of numbers up to 16 bits for each channel.
    static SampleQuads join(I8 red, I8 green, I8 blue, std::int32_t opacity)
    {
        const I8 blueAndGreen = blue | green << 16, rest = red | opacity << 16;
        return {__builtin_shufflevector(blueAndGreen, rest, 0, 8, 1, 9, 4, 12, 5, 13),
                __builtin_shufflevector(blueAndGreen, rest, 2, 10, 3, 11, 6, 14, 7, 15)};
    }

    template <class Change>
    SampleQuads changed(const Change& change) const
    {
        return {change(low), change(high)};
    }

    // Red, green and blue, as large as they are here.
    Vector<F8> channels() const
    {
        const I8 blueAndGreen = (I8)__builtin_shufflevector((F8)low, (F8)high, 0, 2, 8, 10, 4, 6, 12, 14),
                 red = (I8)__builtin_shufflevector((F8)low, (F8)high, 1, 3, 9, 11, 5, 7, 13, 15);
        return {toFloats(red & 0xFFFF), toFloats(blueAndGreen >> 16), toFloats(blueAndGreen & 0xFFFF)};
    }
};

template <class Level>
QORIN_INLINE SampleQuads readTexels(const Level& picture, const TexelPlaces& places)
{
    const SampleQuads right = SampleQuads::spread(places.right), up = SampleQuads::spread(places.up);
    const auto four = [&](int first, I8 weights, I8 way) {
        const auto row = [&](int number) {
            const auto at = [&](int lane) { return picture.at(lane, number) + places.offsets[lane]; };
            return weighPairs(loadPairs(at(first), at(first + 1), at(first + 4), at(first + 5)), weights);
        };
        const I8 below = row(0);
        return addShorts(below, multiplyParts(subtractShorts(row(1), below), way));
    };
    return {four(0, right.low, up.low), four(2, right.high, up.high)};
}

QORIN_INLINE Vector<F8> toLight(const SampleQuads& light)
{
    return light.channels() * (1 / float{PlainFace::LightSteps});
}

QORIN_INLINE I8 toPixels(const FrameData& frame, const SampleQuads& light)
{
    if (!frame.hasPlainTones)
        return toPixels(frame, toLight(light));
    constexpr std::int16_t ToByte = 255 * 32768 / PlainFace::LightSteps;
    const I8 factor = repeat({ToByte, ToByte, ToByte, ToByte});
    return toBytes(multiplyParts(light.low, factor), multiplyParts(light.high, factor));
}

} // namespace qorin::QORIN_LEVEL
