// The cosine transform of the picture codec: 8 x 8 values of a plane to 8 x 8 frequencies, and back.
//
// Both are orthonormal and work in place. Values stand row by row, frequencies at 8 * vertical + horizontal.
#pragma once

namespace qorin {

struct alignas(32) Block {
    float values[64];
};

void forwardDct8x8(Block& block);

// Vertical frequencies above `lastRow` must be 0. Where it is low, much of the work falls away.
void inverseDct8x8(Block& block, int lastRow);

} // namespace qorin
