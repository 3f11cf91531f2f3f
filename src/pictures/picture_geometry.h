// Pixels, points, sizes and rectangles of pictures. Columns count from the left and rows from the bottom.
#pragma once

#include "core/color24.h"

#include <cstdint>

namespace qorin {

// Three bytes: blue, green, red.
using Pixel24 = Color24;

// How bright a pixel is, in hundredths of a byte's step: 0 to 25500, without rounding.
inline int luminance(const std::uint8_t* pixel) { return 11 * pixel[0] + 59 * pixel[1] + 30 * pixel[2]; }

struct PicturePoint {
    int x = 0;
    int y = 0;
};

struct PictureSize {
    int width = 0;
    int height = 0;

    std::int64_t pixels() const { return std::int64_t{width} * height; }
    friend bool operator==(const PictureSize&, const PictureSize&) = default;
};

struct PictureRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// The largest pictures that are made or read, since hosts, files and statements may ask for any size.
inline constexpr int MaxPictureSide = 32767;
inline constexpr std::int64_t MaxPicturePixels = std::int64_t{1} << 28;

// What a texture is reduced to while it is loaded; see sizeWithinLimits.
inline constexpr std::int64_t MaxTexturePixels = std::int64_t{1} << 24;

} // namespace qorin
