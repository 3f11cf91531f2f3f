// Real functions of one float: tables of them, the place where one reaches a value, and where it is smallest.
//
// A function is anything that can be called: a lambda, a plain function, an object with its own parameters.
#pragma once

#include "core/aligned.h"
#include "core/range.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace qorin {

template <class F>
concept Function = std::is_invocable_r_v<float, const F&, float>;

// Evenly spaced samples of a function, read by linear interpolation in place of calling it. Beyond its ends
// the table keeps the value of the end. Loops over many values may use the samples themselves.
class FunctionTable {
public:
    // At least two samples; the first and the last lie on the ends of the range.
    template <Function F>
    FunctionTable(const F& function, int count, Range range)
        : start_(range.low),
          inverseStep_(1 / ((range.high - range.low) / static_cast<float>(count - 1))),
          lastIndex_(static_cast<float>(count - 1))
    {
        const float step = (range.high - range.low) / lastIndex_;
        samples_.reserve(static_cast<std::size_t>(count) + 1);
        for (int i = 0; i < count; ++i)
            samples_.push_back(function(range.low + static_cast<float>(i) * step));
        samples_.push_back(samples_.back()); // the neighbour of the last one
    }

    float operator()(float x) const
    {
        const float position = std::min(std::max(0.0f, (x - start_) * inverseStep_), lastIndex_);
        const auto i = static_cast<std::size_t>(position);
        return samples_[i] + (position - static_cast<float>(i)) * (samples_[i + 1] - samples_[i]);
    }

    const float* samples() const { return samples_.data(); }

private:
    AlignedVector<float> samples_;
    float start_, inverseStep_, lastIndex_;
};

// Where a function that only rises or only falls reaches the target, found by halving the range until it is
// narrower than the tolerance. A target that it never reaches gives the nearer end.
template <Function F>
float solveFunction(const F& function, float target, float tolerance, Range range)
{
    const bool falling = function(range.high) < function(range.low);
    float middle = range.low;
    // A tolerance finer than the floats there are would never be met.
    for (int i = 0; i < 100; ++i) {
        middle = (range.low + range.high) * 0.5f;
        if (std::abs(range.high - range.low) < tolerance)
            break;
        const bool above = target < function(middle);
        (above != falling ? range.high : range.low) = middle;
    }
    return middle;
}

struct Minimum {
    float argument = 0;
    float value = 1e20f; // as long as nothing smaller was found
};

// The smallest of `count` samples from end to end, at least two; of equal ones the first.
template <Function F>
Minimum sampleFunctionMinimum(const F& function, Range range, int count)
{
    Minimum best{range.low};
    for (int i = 0; i < count; ++i) {
        const float x =
            range.low + static_cast<float>(i) / static_cast<float>(count - 1) * (range.high - range.low);
        if (const float value = function(x); value < best.value)
            best = {x, value};
    }
    return best;
}

// Samples the range, then again what lies around the smallest sample, and so on. It finds the true minimum
// when the first samples are close enough to tell the right valley.
template <Function F>
Minimum minimizeFunction(const F& function, Range range, int count, int rounds)
{
    const Range whole = range;
    Minimum best{range.low};
    for (int i = 0; i < rounds; ++i) {
        best = sampleFunctionMinimum(function, range, count);
        const float step = (range.high - range.low) / static_cast<float>(count - 1);
        range = {std::max(whole.low, best.argument - step), std::min(whole.high, best.argument + step)};
    }
    return best;
}

} // namespace qorin
