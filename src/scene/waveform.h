// The periodic shapes that solid textures are drawn with. All lie between 0 and 1, and begin a period at
// every whole number.
#pragma once

#include "core/named_kinds.h"
#include "scene/point_lanes.h"

namespace qorin {

struct WaveformGenerator {
    std::string_view name;
    Lanes (*heights)(const Lanes& positions);
};

std::span<const WaveformGenerator> waveforms();

} // namespace qorin
