// Floats as integers.
#pragma once

#include <cmath>

namespace qorin {

// The largest integer not above x + 0.5. Magnitudes of 2^31 and more give 2147483632, with their sign.
inline int roundHalfUp(float x)
{
    constexpr int Largest = 2147483632;
    if (std::isnan(x))
        return 0;
    if (std::abs(x) >= 2147483648.0f)
        return x < 0 ? -Largest : Largest;
    return static_cast<int>(std::floor(static_cast<double>(x) + 0.5));
}

} // namespace qorin
