// Whether the body of a model stream is as it was written. What this system writes has a sum for that. In
// files of older and other programs a damaged length leads the walk through the records into the middle of
// something, where it soon finds no item any more, and bytes are left over.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace qorin {

// A chunk of its own in front of the universe.
inline constexpr std::uint16_t BodySum = 0x8F08;

// Of all bytes but for those of the sum itself.
std::uint32_t sumOfBody(std::span<const std::uint8_t> body, std::size_t sumAt);

bool isWhole(std::span<const std::uint8_t> body);

// Lets a body that breaks off inside its universe end behind the last whole record, and answers whether it
// does. An object stays with the instances that are there.
bool mendEnd(std::vector<std::uint8_t>& body);

} // namespace qorin
