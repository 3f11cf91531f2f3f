// A colour of three bytes, in the order in which pictures hold them.
#pragma once

#include <cstdint>

namespace qorin {

struct Color24 {
    std::uint8_t blue = 0, green = 0, red = 0;
};

} // namespace qorin
