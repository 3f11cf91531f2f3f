// A one-way form of texts that must not be kept themselves.
#pragma once

#include "core/str.h"

namespace qorin {

// 64 hexadecimal digits in small letters.
Str sha256(std::string_view bytes);

} // namespace qorin
