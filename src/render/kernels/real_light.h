// The lights of the realistic look on a block of samples, and their shadows.
#pragma once

#include "render/kernels/vectors.h"
#include "render/real_lights.h"
#include "render/sample_block.h"

#ifndef QORIN_LEVEL
#define QORIN_LEVEL baseline // for editors; the build says which
#endif

namespace qorin::QORIN_LEVEL {

// The share of a spot's light that its cone has in a direction.
QORIN_INLINE F8 coneShare(const RealLights& lights, const RealLight& spot, const Vector<F8>& direction)
{
    const F8 cosine = dot(direction, vectorOf(spot.axis));
    if (!spot.hasFalloff)
        return cosine > 0.0f ? all(1) : all(0);
    constexpr float Last = RealLights::AngleCount - 1;
    const F8 place = clamp((cosine + 1.0f) * (Last / 2), 0, Last);
    const I8 entry = truncate(place);
    const F8 low = gather(lights.angles, entry), high = gather(lights.angles + 1, entry);
    const F8 angle = low + (place - toFloats(entry)) * (high - low);
    return max(1.0f - angle * spot.inverseConeAngle, all(0));
}

// The share of a light that arrives in its shadows. Soft light reaches into these, but not round the edges of
// things, to what looks away from it.
QORIN_INLINE F8 softnessOf(const RealLight& light, I8 areAverted)
{
    return areAverted ? all(0) : all(light.softness);
}

// Adds what suns and lamps bring to the colours of the block.
void addRealLights(const FrameData& frame, SampleBlock& block);

// How much of a light arrives at each sample, for each colour.
struct Visibility {
    alignas(32) SampleBlock::Values r, g, b;
};

// Samples of a block, a bit for each, by group of eight.
using SampleSet = std::uint8_t[SampleBlock::Most / 8];

// Only of the samples that are wanted. The others hardly get any light, and count as lying in the shadow.
void findShadows(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& wanted, Visibility& visibility);

} // namespace qorin::QORIN_LEVEL
