// A drag along a line towards a point: slow near it, and fast far away.
#pragma once

#include "tools/growth.h"

#include <algorithm>

namespace qorin {

class Approach {
public:
    // Of the camera from the point: now, and at the most.
    Approach(float distance, float farthest)
        : farthest_(farthest),
          end_(Way * growthPart(distance / farthest))
    {
    }

    // In pixels since the press.
    float limit(float way) const { return std::clamp(way, end_ - Way, end_); }
    float distanceAfter(float way) const { return farthest_ * growth((end_ - limit(way)) / Way); }

    static constexpr float Way = 2000; // from the farthest place to the point

private:
    float farthest_, end_;
};

} // namespace qorin
