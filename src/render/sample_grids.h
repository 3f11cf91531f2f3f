// Where refined frames take their samples.
#pragma once

#include "render/frame_data.h"

namespace qorin {

// Four in each pixel, and places for twelve more where the picture changes sharply. The jitter, from 0 to 1,
// moves them towards random places.
struct RefinedSamples {
    SampleGrid first;
    SampleGrid others[Refinement::Passes];
};
RefinedSamples refinedSamples(bool isAdaptive, float jitter);

} // namespace qorin
