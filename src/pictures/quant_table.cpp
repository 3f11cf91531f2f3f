#include "pictures/quant_table.h"

#include <algorithm>

namespace qorin {

namespace {

// The luminance table of the JPEG standard (ITU-T T.81, table K.1).
constexpr std::array<float, 64> Luminance{
    16, 11, 10, 16, 24,  40,  51,  61,  //
    12, 12, 14, 19, 26,  58,  60,  55,  //
    14, 13, 16, 24, 40,  57,  69,  56,  //
    14, 17, 22, 29, 51,  87,  80,  62,  //
    18, 22, 37, 56, 68,  109, 103, 77,  //
    24, 35, 55, 64, 81,  104, 113, 92,  //
    49, 64, 78, 87, 103, 121, 120, 101, //
    72, 92, 95, 98, 112, 100, 103, 99,  //
};

} // namespace

QuantTable makeQuantTable(float quality, int level)
{
    const float x = quality > 0 ? std::min(quality, 1.0f) : 0; // also for what is no number
    const float finest = level == 1 ? 256 : 512;
    const float dcStep = level == 1 ? 8 : 10 - 9 * x;
    const auto coarseness = static_cast<float>(std::clamp(6 / (5 * double{x} + 1) - 1, 0.0, 5.0));

    QuantTable table;
    for (int i = 0; i < 64; ++i)
        table.scale[i] = finest / (1 + coarseness * Luminance[i]);
    table.scale[0] = finest / dcStep;
    for (int i = 0; i < 64; ++i)
        table.inverse[i] = 1 / table.scale[i];
    return table;
}

} // namespace qorin
