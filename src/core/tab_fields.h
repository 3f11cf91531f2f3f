// Texts from a spreadsheet or database: lines, whose fields are separated by tabs and numbered from 1.
#pragma once

#include "core/str.h"

#include <optional>
#include <string_view>

namespace qorin {

// The text of a file that a spreadsheet has saved. In a cell with quotes around it, two quotes were one, and
// a line may have ended: that becomes a blank, so that each row is one line. A workbook (.xlsx, .ods, .xls)
// and a list with commas or semicolons between its columns have no fields, and give an empty text.
Str readSpreadsheet(std::string_view file);

// For the user who has chosen another kind of file.
inline constexpr std::string_view SpreadsheetAdvice =
    "The file must be a text with tabs between its columns and their names in the first line. Spreadsheets "
    "save it as \"Text (tab delimited)\".";

// Takes the first line off the text, and answers it without its end.
std::string_view cutLine(std::string_view& text);

// A field without the blanks at its end and the double quotes around it. Nothing when the line has no such
// field or nothing stands in it; a field of blanks only is there, and empty.
std::optional<std::string_view> tabField(std::string_view line, int number);

} // namespace qorin
