// Names chosen by a pattern: 'Bay*' is every name that begins with Bay, 'Bay?' those with one character more.
#pragma once

#include <string_view>

namespace qorin {

// Whether the whole text matches. "*" stands for any run of characters, also an empty one, and "?" for
// exactly one character; letter case counts.
bool matchWildcard(std::string_view pattern, std::string_view text);

} // namespace qorin
