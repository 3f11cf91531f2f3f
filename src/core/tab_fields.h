// The fields of a line from a spreadsheet or database: separated by tabs, numbered from 1.
#pragma once

#include <optional>
#include <string_view>

namespace qorin {

// Without the blanks at its end, and without the double quotes that enclose it. Nothing when the line has no
// such field or nothing stands in it; a field of blanks only is there, and empty.
std::optional<std::string_view> tabField(std::string_view line, int number);

// The same, with its double quotes.
std::optional<std::string_view> tabFieldTrimmed(std::string_view line, int number);

} // namespace qorin
