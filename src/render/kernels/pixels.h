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
    const I8 levels[3]{toLevels(light.x), toLevels(light.y), toLevels(light.z)};
    I8 pixels = allInts(static_cast<std::int32_t>(0xFF000000));
    if (frame.hasPlainTones) {
        // What the table would give.
        for (int i = 0; i < 3; ++i)
            pixels |= truncate(toFloats(levels[i]) * (255.0f / 4095) + 0.5f) << (16 - 8 * i);
        return pixels;
    }
    for (int lane = 0; lane < 8; ++lane)
        for (int i = 0; i < 3; ++i)
            pixels[lane] |= frame.tones[levels[i][lane]] << (16 - 8 * i);
    return pixels;
}

QORIN_INLINE std::uint32_t toPixel(const FrameData& frame, float r, float g, float b)
{
    return static_cast<std::uint32_t>(toPixels(frame, {all(r), all(g), all(b)})[0]);
}

// The level of a picture that eight samples show, or one for each. The last column and row repeat the first
// ones, and do not count.
struct LevelOfAll {
    const std::uint8_t* from;
    float columns, rows;
    std::int32_t stride;

    explicit LevelOfAll(const DrawnPicture::Level& level)
        : from(level.pixels),
          columns(static_cast<float>(level.width - 1)),
          rows(static_cast<float>(level.height - 1)),
          stride(static_cast<std::int32_t>(level.stride))
    {
    }
    const std::uint8_t* pixels(int) const { return from; }
    std::int32_t strideOf(int) const { return stride; }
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
    const std::uint8_t* pixels(int lane) const { return from[lane]; }
    std::int32_t strideOf(int lane) const { return stride[lane]; }
};

// Pictures on plain faces are interpolated and repeat themselves, and their places are small numbers. From 0
// to 255.
template <class Level>
QORIN_INLINE Vector<F8> readTexels(const Level& picture, F8 u, F8 v)
{
    const auto fraction = [](F8 place) { return place - floor(place); };
    const F8 x = fraction(u) * picture.columns, y = fraction(v) * picture.rows;
    const I8 column = truncate(x), row = truncate(y);
    // The way to the neighbours, as 16-bit numbers for two channels in a lane.
    const auto wayTo = [](F8 part) {
        const I8 way = truncate(part * 32767.0f);
        return way | way << 16;
    };
    const I8 right = wayTo(x - toFloats(column)), up = wayTo(y - toFloats(row));
    const I8 offsets = row * picture.stride + column * 3;
    const std::uint8_t *low[8], *high[8];
    for (int lane = 0; lane < 8; ++lane) {
        low[lane] = apart(picture.pixels(lane) + offsets[lane]);
        high[lane] = apart(low[lane] + picture.strideOf(lane));
    }
    const BytePairs below = loadPairs(low), above = loadPairs(high);
    const auto blend = [](I8 from, I8 to, I8 way) {
        const I8 half = highProducts(subtractShorts(to, from), way);
        return addShorts(from, addShorts(half, half));
    };
    // Blue and red, or green alone. In 128 steps a level, which leaves room for a sign.
    const auto channels = [&](int shift) {
        const auto steps = [shift](I8 texels) { return (texels >> shift & 0x00FF00FF) << 7; };
        return blend(blend(steps(below.first), steps(below.next), right),
                     blend(steps(above.first), steps(above.next), right), up);
    };
    constexpr float Step = 1 / 128.0f;
    const I8 blueAndRed = channels(0), green = channels(8);
    return {toFloats(blueAndRed >> 16) * Step, toFloats(green & 0xFFFF) * Step,
            toFloats(blueAndRed & 0xFFFF) * Step};
}

} // namespace qorin::QORIN_LEVEL
