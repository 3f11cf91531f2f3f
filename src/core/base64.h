// Bytes as Base64 text and back, with the standard alphabet and no line breaks: models travel that way inside
// statements and files.
#pragma once

#include "core/str.h"

#include <optional>

namespace qorin {

Str base64Encode(std::string_view bytes);

// Nothing for a character outside the alphabet, blanks and line breaks included, and for a last group that is
// not complete.
std::optional<Str> base64Decode(std::string_view text);

// The same for a text whose end may be missing: what stands in its complete groups.
std::optional<Str> base64DecodeStart(std::string_view text);

// Whether the text holds nothing but the alphabet and "=".
bool isBase64(std::string_view text);

} // namespace qorin
