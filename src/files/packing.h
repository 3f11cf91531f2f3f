// The three ways in which the body of a model stream is packed. The third is the system's own, and the one
// that is written to files. The first takes a hundredth of its time, and is for what stays in memory.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qorin {

enum class Packing : std::uint8_t { None = 0, Lzo = 1, LzoBlocks = 2, Lznib = 3 };

std::vector<std::uint8_t> packLzo(std::span<const std::uint8_t> plain);

// All the bytes that the stream says, or those before the damage. Memory grows with what is really there.
struct Unpacked {
    std::vector<std::uint8_t> plain;
    bool isWhole;
};
Unpacked unpack(Packing method, std::span<const std::uint8_t> packed, std::uint32_t plainSize);

} // namespace qorin
