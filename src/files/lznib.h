// The system's own packing of model files: repetitions and single bytes, written in units of four bits.
//
// A group is a byte that says what each of the next eight tokens is, and then these. A token is a byte, or a
// match: how far back the same bytes have stood, and how many. Where nothing repeats, a match of an otherwise
// impossible length announces plain bytes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qorin {

std::vector<std::uint8_t> packLznib(std::span<const std::uint8_t> plain);

// So many bytes, or fewer: those before the damage. Memory grows with what comes out, never with what is
// claimed.
std::vector<std::uint8_t> unpackLznib(std::span<const std::uint8_t> packed, std::size_t plainSize);

} // namespace qorin
