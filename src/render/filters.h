// Low-pass filters: how much a sample counts by its distance from the middle. Each is 1 there and has faded
// at its radius; the Lanczos filter swings below 0 on the way, which keeps edges sharper.
#pragma once

#include "core/angles.h"

namespace qorin {

// Never quite 0: a thousandth at the radius.
class GaussianFilter {
public:
    explicit GaussianFilter(float radius) : factor_(std::sqrt(std::log(1000.0f)) / radius) {}
    float operator()(float distance) const { return std::exp(-(factor_ * distance) * (factor_ * distance)); }

private:
    float factor_;
};

class LanczosFilter {
public:
    LanczosFilter(float radius, int lobes) : radius_(radius), lobes_(static_cast<float>(lobes)) {}
    float operator()(float distance) const
    {
        if (distance == 0)
            return 1;
        if (std::abs(distance) >= radius_)
            return 0;
        const float angle = Pi * distance * lobes_ / radius_;
        return lobes_ * std::sin(angle) * std::sin(angle / lobes_) / (angle * angle);
    }

private:
    float radius_, lobes_;
};

// Cut at the radius, where it has come down to a thousandth.
class RaisedCosineFilter {
public:
    explicit RaisedCosineFilter(float radius)
        : radius_(std::max(radius, 1e-8f)),
          frequency_(std::acos(2 * 0.001f - 1) / radius_)
    {
    }
    float operator()(float distance) const
    {
        return std::abs(distance) < radius_ ? (std::cos(distance * frequency_) + 1) / 2 : 0;
    }

private:
    float radius_, frequency_;
};

} // namespace qorin
