#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

void colourSurface(const FrameData&, SampleBlock& block)
{
    const float(&colour)[3] = block.shape->look->diffuseColour;
    for (int i = 0; i < block.laneCount; i += 8) {
        store(block.surfaceR + i, all(colour[0]));
        store(block.surfaceG + i, all(colour[1]));
        store(block.surfaceB + i, all(colour[2]));
    }
}

void findTransmission(const FrameData&, const SampleBlock& block, SampleBlock::Values& r,
                      SampleBlock::Values& g, SampleBlock::Values& b)
{
    const float share = block.shape->look->transparency;
    for (int i = 0; i < block.laneCount; i += 8) {
        store(r + i, load(block.surfaceR + i) * share);
        store(g + i, load(block.surfaceG + i) * share);
        store(b + i, load(block.surfaceB + i) * share);
    }
}

} // namespace qorin::QORIN_LEVEL
