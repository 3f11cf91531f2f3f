#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

// The quick look of the work lighting.
void lightBlock(const FrameData& frame, SampleBlock& block)
{
    const DrawnLook& look = *block.shape->look;
    for (int i = 0; i < block.laneCount; i += 8) {
        const F8 x = load(block.normalX + i), y = load(block.normalY + i), z = load(block.normalZ + i);
        F8 light = all(look.emissive + frame.workLights.ambient * look.ambient);
        for (int number = 0; number < frame.workLights.count; ++number) {
            const float(&vector)[3] = frame.workLights.vectors[number];
            light += max(x * vector[0] + y * vector[1] + z * vector[2], all(0)) * look.diffuse;
        }
        store(block.r + i, load(block.surfaceR + i) * light);
        store(block.g + i, load(block.surfaceG + i) * light);
        store(block.b + i, load(block.surfaceB + i) * light);
    }
}

} // namespace qorin::QORIN_LEVEL
