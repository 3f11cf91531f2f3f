// The lights of the realistic look on a block of samples, and their shadows.
#pragma once

#include "render/real_lights.h"
#include "render/sample_block.h"

#ifndef QORIN_LEVEL
#define QORIN_LEVEL baseline // for editors; the build says which
#endif

namespace qorin::QORIN_LEVEL {

// Adds what suns and lamps bring to the colours of the block.
void addRealLights(const FrameData& frame, SampleBlock& block);

// How much of a light arrives at each sample, for each colour.
struct Visibility {
    alignas(32) SampleBlock::Values r, g, b;
};

// Samples of a block, a bit for each, by group of eight.
using SampleSet = std::uint8_t[SampleBlock::Most / 8];

// Only for the samples asked for. The others hardly get any light, and count as lying in the shadow.
void findShadows(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& asked, Visibility& visibility);

} // namespace qorin::QORIN_LEVEL
