// Strings of bits written down as text, so that a test can hold what a format prescribes.
#pragma once

#include "core/byte_writer.h"

#include <string_view>

namespace qorin {

// The stored form of "1 01 1": its 4 bits as a number, then the byte 0b1101. Blanks only part the fields.
inline void storeBits(ByteWriter& out, std::string_view text)
{
    std::vector<std::uint8_t> bytes;
    std::uint32_t count = 0;
    for (const char c : text) {
        if (c == ' ')
            continue;
        if (count % 8 == 0)
            bytes.push_back(0);
        if (c == '1')
            bytes.back() |= static_cast<std::uint8_t>(1 << count % 8);
        ++count;
    }
    out.write(count);
    out.append(bytes);
}

} // namespace qorin
