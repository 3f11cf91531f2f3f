// A one-way form of passwords, for files that anybody may read. It has a random part, so that equal passwords
// look different, and takes a while, so that trying many takes years.
#pragma once

#include "core/str.h"

namespace qorin {

// 96 hexadecimal digits in small letters.
Str hashPassword(std::string_view password);

// Takes the same time whatever differs, so that nobody comes closer to the right one by measuring it.
bool isHashOf(std::string_view hash, std::string_view password);

} // namespace qorin
