#include "core/sql_text.h"

namespace qorin {

Str sqlEscape(std::string_view text)
{
    Str escaped;
    for (const char c : text)
        escaped.append(c == '\'' ? 2 : 1, c);
    return escaped;
}

Str sqlQuote(std::string_view text) { return '\'' + sqlEscape(text) + '\''; }

} // namespace qorin
