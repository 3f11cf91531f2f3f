// The check sum that zip files, PNG and Ethernet use, and libraries everywhere know as CRC-32.
//
//     const std::uint32_t whole = crc32(end, crc32(beginning));
#pragma once

#include <cstdint>
#include <span>

namespace qorin {

// The second argument is the sum of the bytes that come before these.
std::uint32_t crc32(std::span<const std::uint8_t> bytes, std::uint32_t before = 0);

} // namespace qorin
