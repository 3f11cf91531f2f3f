// From real numbers to whole ones: halves go up, what is too large ends at a limit, what is no number is 0.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace qorin {

// The largest integer not above value + 0.5: 2.5 gives 3, -2.5 gives -2.
constexpr int roundHalfUp(double value)
{
    constexpr int Limit = 2147483632;
    if (value != value)
        return 0;
    if (value >= Limit || value <= -Limit)
        return value > 0 ? Limit : -Limit;
    // Adding 0.5 first would round by itself and carry 0.49999999999999994 up to 1.
    const int whole = static_cast<int>(value);
    const double rest = value - whole;
    return whole + (rest >= 0.5) - (rest < -0.5);
}

constexpr int roundToInt(double value) { return std::clamp(roundHalfUp(value), -1000000000, 1000000000); }
constexpr std::int16_t roundToInt16(double value)
{
    return static_cast<std::int16_t>(std::clamp(roundHalfUp(value), INT16_MIN, INT16_MAX));
}
constexpr std::uint8_t roundToByte(double value)
{
    return static_cast<std::uint8_t>(std::clamp(roundHalfUp(value), 0, 255));
}

// The smallest multiple of `step` that is not below `value`, which is 0 or more. No step leaves it as it is.
constexpr std::int64_t roundUpToMultiple(std::int64_t value, std::int64_t step)
{
    return step > 0 ? (value + step - 1) / step * step : value;
}

inline float safeLog2(float value) { return value > 0 ? std::log2(value) : -1e20f; }

} // namespace qorin
