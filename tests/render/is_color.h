// Colours of pictures, with room for the last bit.
#pragma once

#include "core/color24.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace qorin {

MATCHER_P3(IsColor, r, g, b, "")
{
    return std::abs(arg.red - r) <= 1 && std::abs(arg.green - g) <= 1 && std::abs(arg.blue - b) <= 1;
}

} // namespace qorin
