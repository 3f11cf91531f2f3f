// An interval of real values, both ends included: the limits of a parameter, the domain of a function.
#pragma once

namespace qorin {

struct Range {
    float low = 0, high = 0;

    // A value that is no number becomes the lower limit, so that nothing clamped is ever stored as one.
    constexpr float clamp(float value) const { return value > low ? (value < high ? value : high) : low; }
};

} // namespace qorin
