// Brightness and hue apart: the colour space in which the eye's weaknesses can be used to store less.
#pragma once

#include "core/vect_math.h"

namespace qorin {

// (red, green, blue) * rgbToYiq gives the brightness and two differences of hue.
inline constexpr Mat3 rgbToYiq{{0.3f, 0.5f, 0.2f}, {0.59f, -0.23f, -0.5f}, {0.11f, -0.27f, 0.3f}};
inline constexpr Mat3 yiqToRgb = inverse(rgbToYiq);

// How much each component of a colour adds to its brightness.
inline constexpr Vect3 luminanceWeights{rgbToYiq.x.x, rgbToYiq.y.x, rgbToYiq.z.x};

} // namespace qorin
