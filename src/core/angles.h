// Angles in radians, and trigonometry that answers something usable for every argument.
#pragma once

#include "core/rounding.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qorin {

inline constexpr float Pi = std::numbers::pi_v<float>;
inline constexpr float TwoPi = 2 * Pi;

constexpr float toRadians(float degrees) { return degrees * 0.017453292f; }
constexpr float toDegrees(float radians) { return radians * 57.29578f; }

// Into one turn, 0 to 2 pi, exactly even for a very large angle.
inline float wrapAngle(float angle)
{
    const float rest = std::fmod(angle, TwoPi);
    return rest < 0 ? rest + TwoPi : rest + 0.0f; // + 0 turns a negative zero into a positive one
}

// The shorter way from a to b, negative when clockwise. Both within one turn; half a turn goes clockwise
// when b is the larger.
inline float angleDifference(float a, float b)
{
    const float direct = b - a;
    const float other = direct < 0 ? direct + TwoPi : direct - TwoPi;
    return std::abs(other) > std::abs(direct) ? direct : other;
}

// The counter-clockwise way from a to b, both within one turn.
constexpr float angleFrom(float a, float b) { return b < a ? b - a + TwoPi : b - a; }

// True when c lies on the counter-clockwise arc from a to b, its ends included.
constexpr bool angleWithin(float a, float b, float c) { return angleFrom(a, b) >= angleFrom(a, c); }

// In degrees: what is almost a multiple of 45 becomes it.
constexpr float snapAngle45(float degrees)
{
    const float eighths = degrees / 45, off = eighths - static_cast<float>(roundHalfUp(eighths));
    return off > -0.001f && off < 0.001f ? static_cast<float>(roundHalfUp(degrees)) : degrees;
}

inline float clampedAsin(float value) { return std::asin(std::clamp(value, -1.0f, 1.0f)); }
inline float clampedAcos(float value) { return std::acos(std::clamp(value, -1.0f, 1.0f)); }

inline float safeTangent(float angle)
{
    const float sine = std::sin(angle), cosine = std::cos(angle);
    if (std::abs(cosine) > 1e-20f)
        return sine / cosine;
    return sine >= 0 ? 1e20f : -1e20f;
}

} // namespace qorin
