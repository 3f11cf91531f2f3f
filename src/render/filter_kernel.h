// The weights by which an antialiased pixel gathers the 4 x 4 samples around it. They add up to 1, so that an
// even surface keeps its colour.
#pragma once

#include "core/function.h"

#include <array>
#include <cmath>
#include <numeric>

namespace qorin {

class FilterKernel {
public:
    // The box: the pixel's own four samples, in the middle, count alike.
    FilterKernel() : FilterKernel([](float distance) { return distance < 1 ? 1.0f : 0.0f; }) {}

    // A filter of the distance from the middle. One that has faded before the nearest sample leaves the box.
    template <Function F>
    explicit FilterKernel(const F& filter)
    {
        constexpr float Offsets[] = {-1.5f, -0.5f, 0.5f, 1.5f};
        auto weight = weights_.begin();
        for (const float y : Offsets)
            for (const float x : Offsets)
                *weight++ = filter(std::hypot(x, y));
        const double sum = std::accumulate(weights_.begin(), weights_.end(), 0.0);
        if (sum == 0)
            *this = FilterKernel();
        else
            for (float& share : weights_)
                share = static_cast<float>(share / sum);
    }

    // Row by row.
    const std::array<float, 16>& weights() const { return weights_; }

private:
    alignas(64) std::array<float, 16> weights_;
};

} // namespace qorin
