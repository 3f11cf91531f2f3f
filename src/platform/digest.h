// Short forms of texts and data, from which nobody finds the way back.
#pragma once

#include "core/str.h"

#include <cstdint>
#include <span>

namespace qorin {

// 32 bytes. No two different ones are known that have the same.
Str digestOf(std::span<const std::uint8_t> data);

// A password for files that anybody may read: 96 hexadecimal digits in small letters. They have a random
// part, so that equal passwords look different, and take a while, so that trying many takes years.
Str hashPassword(std::string_view password);

// Takes the same time whatever differs, so that nobody comes closer to the right one by measuring it.
bool isHashOf(std::string_view hash, std::string_view password);

} // namespace qorin
