// From 0 to 1, slowly at first: for fine control over what can also become very large.
#pragma once

#include <cmath>

namespace qorin {

inline const float GrowthRange = std::expm1(5.0f);

inline float growth(float part) { return std::expm1(5 * part) / GrowthRange; }
inline float growthPart(float value) { return std::log1p(value * GrowthRange) / 5; }

} // namespace qorin
