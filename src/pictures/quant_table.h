// How finely the picture codec keeps each frequency of a block: finer with a higher quality, and finer for
// slow changes than for fast ones, as the eye sees them.
#pragma once

#include <array>

namespace qorin {

// Frequencies of a block are numbered 8 * vertical + horizontal.
struct QuantTable {
    std::array<float, 64> scale;   // coefficient to stored number
    std::array<float, 64> inverse; // and back
};

// The quality runs from 0 to 1; what lies outside is taken as the nearer of the two. The format level is that
// of the file, 1 to 3.
QuantTable makeQuantTable(float quality, int level);

} // namespace qorin
