// What a camera's parameters may be. The camera clamps to these; the tools and the perspective match ask for
// the focal lengths of a picture.
#pragma once

#include "core/range.h"

#include <algorithm>

namespace qorin::camera_limits {

inline constexpr Range Position{-1e13f, 1e13f};              // each coordinate
inline constexpr Range Orientation{-17453.293f, 17453.293f}; // each angle: a million degrees in radians
inline constexpr Range FocalLength{125, 2500};               // for a picture of ImageWidth
inline constexpr Range Scale{1e-8f, 1e8f};
inline constexpr Range ClipDistance{0, 1e13f};
inline constexpr Range EyesSeparation{0, 0.2f};
inline constexpr Range ViewWidth{1e-6f, 1e6f};

// The picture for which a focal length is told, whatever the real one, and how much larger another one is.
inline constexpr float ImageWidth = 500;
constexpr float imageFactor(float imageSize) { return std::max(imageSize, 0.1f) / ImageWidth; }

// The focal lengths in pixels for a picture of this width.
constexpr Range focalLengthRange(float imageSize)
{
    const float scale = imageFactor(imageSize);
    return {FocalLength.low * scale, FocalLength.high * scale};
}

} // namespace qorin::camera_limits
