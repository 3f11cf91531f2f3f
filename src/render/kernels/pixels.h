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

// Pictures on plain faces are interpolated and repeat themselves. From 0 to 255.
QORIN_INLINE Vector<F8> readTexels(const PlainFace& face, F8 u, F8 v)
{
    const DrawnPicture::Level& picture = face.picture;
    const auto fraction = [](F8 place) {
        const F8 part = place - floor(place);
        return min(max(part, all(0)), all(1));
    };
    const F8 x = fraction(u) * static_cast<float>(picture.width - 1),
             y = fraction(v) * static_cast<float>(picture.height - 1);
    const I8 column = truncate(x), row = truncate(y);
    // The way to the neighbours in 128 and in 32768 steps, for two channels in a lane.
    const auto twice = [](I8 values) { return values | values << 16; };
    const I8 right = twice(truncate((x - toFloats(column)) * 127.99f)),
             up = twice(truncate((y - toFloats(row)) * 32767.0f));
    const I8 offsets = row * static_cast<std::int32_t>(picture.stride) + column * 3;
    const std::uint8_t *low[8], *high[8];
    for (int lane = 0; lane < 8; ++lane) {
        low[lane] = picture.pixels + offsets[lane];
        high[lane] = low[lane] + picture.stride;
    }
    const BytePairs below = loadPairs(low), above = loadPairs(high);
    // Blue and red, or green alone. In 128 steps a level, which leaves room for a sign.
    const auto blend = [&](int shift) {
        const auto across = [&](const BytePairs& texels) {
            const I8 from = texels.first >> shift & 0x00FF00FF, to = texels.next >> shift & 0x00FF00FF;
            return addShorts(from << 7, lowProducts(subtractShorts(to, from), right));
        };
        const I8 bottom = across(below), change = highProducts(subtractShorts(across(above), bottom), up);
        return addShorts(bottom, addShorts(change, change));
    };
    constexpr float Step = 1 / 128.0f;
    const I8 blueAndRed = blend(0), green = blend(8);
    return {toFloats(blueAndRed >> 16) * Step, toFloats(green & 0xFFFF) * Step,
            toFloats(blueAndRed & 0xFFFF) * Step};
}

} // namespace qorin::QORIN_LEVEL
