// The three ways in which the body of a model stream is packed. The third is the system's own, and the one
// that is written to files. The first takes a hundredth of its time, and is for what stays in memory.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace qorin {

enum class Packing : std::uint8_t { None = 0, Lzo = 1, LzoBlocks = 2, Lznib = 3 };

std::vector<std::uint8_t> packLzo(std::span<const std::uint8_t> plain);

// Exactly as many bytes as the stream says, or nothing. Memory grows with what is really there.
std::optional<std::vector<std::uint8_t>> unpack(Packing method, std::span<const std::uint8_t> packed,
                                                std::uint32_t plainSize);

} // namespace qorin
