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
    const F8 right = x - toFloats(column), up = y - toFloats(row);
    I8 texels[2][2];
    for (int lane = 0; lane < 8; ++lane) {
        const std::uint8_t* const below =
            picture.pixels + picture.stride * row[lane] + std::ptrdiff_t{3} * column[lane];
        for (int i = 0; i < 2; ++i) {
            std::uint64_t bytes;
            std::memcpy(&bytes, below + i * picture.stride, sizeof bytes);
            texels[i][0][lane] = static_cast<std::int32_t>(bytes);
            texels[i][1][lane] = static_cast<std::int32_t>(bytes >> 24);
        }
    }
    const auto channel = [&](int shift) {
        const auto at = [&](int i, int j) { return toFloats((texels[i][j] >> shift) & 255); };
        const F8 low = at(0, 0) + (at(0, 1) - at(0, 0)) * right,
                 high = at(1, 0) + (at(1, 1) - at(1, 0)) * right;
        return low + (high - low) * up;
    };
    return {channel(16), channel(8), channel(0)};
}

} // namespace qorin::QORIN_LEVEL
