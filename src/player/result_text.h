// The texts that hosts get as results and free themselves: UTF-16 that ends with a zero, with the length in
// bytes in the 32 bits before the first character.
#pragma once

#include <string_view>

namespace qorin {

// The text is UTF-8. Null when there is no memory for it, or the length does not fit.
char16_t* newResultText(std::string_view text) noexcept;
void freeResultText(char16_t* text) noexcept;

} // namespace qorin
