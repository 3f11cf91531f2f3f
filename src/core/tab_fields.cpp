#include "core/tab_fields.h"

#include "core/encoding.h"

namespace qorin {

namespace {

// How long a cell is that has quotes around it; 0 for all others. A tab always ends a cell, so that a quote
// which nobody closes spoils no other row.
std::size_t quotedLength(std::string_view text)
{
    if (!text.starts_with('"'))
        return 0;
    for (std::size_t end = 1; end < text.size() && text[end] != '\t'; ++end) {
        if (text[end] != '"')
            continue;
        const std::string_view rest = text.substr(end + 1);
        if (rest.empty() || rest.front() == '\t' || rest.front() == '\r' || rest.front() == '\n')
            return end + 1;
        if (rest.front() != '"')
            return 0;
        ++end;
    }
    return 0;
}

// How many cells of a line end with a comma or semicolon, in a line without tabs. Inside a text there are
// quotes around it, or a blank follows.
std::size_t countEnds(std::string_view line, char mark)
{
    std::size_t count = 0;
    bool isQuoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '\t')
            return 0;
        isQuoted ^= line[i] == '"';
        count += !isQuoted && line[i] == mark && !line.substr(i + 1).starts_with(' ');
    }
    return count;
}

// Whether the columns end with this mark. A list of one column has no tabs either, and the mark may stand in
// some of its texts, but not in the column's name and most of the others alike.
bool isSeparatedBy(char mark, std::string_view text)
{
    const std::size_t columns = countEnds(cutLine(text), mark);
    int lines = 0, separated = 0;
    while (columns > 0 && !text.empty()) {
        const std::string_view line = cutLine(text);
        lines += !line.empty();
        separated += countEnds(line, mark) >= columns;
    }
    return 2 * separated > lines;
}

} // namespace

Str readSpreadsheet(std::string_view file)
{
    for (const std::string_view workbook : {"PK\x03\x04", "\xD0\xCF\x11\xE0"})
        if (file.starts_with(workbook))
            return {};
    Str text = textFromFile(file);
    if (text.find('\n') == Str::npos) // as spreadsheets on a Mac write it
        replaceChar(text, '\r', '\n');
    const std::string_view view = text;
    if (isSeparatedBy(';', view) || isSeparatedBy(',', view))
        return {};
    Str rows;
    rows.reserve(text.size());
    std::size_t done = 0;
    for (std::size_t quote = 0; (quote = view.find('"', quote)) != Str::npos; ++quote) {
        const bool beginsCell = quote == 0 || view[quote - 1] == '\t' || view[quote - 1] == '\n';
        const std::size_t length = beginsCell ? quotedLength(view.substr(quote)) : 0;
        if (length == 0)
            continue;
        rows += view.substr(done, quote + 1 - done);
        done = quote + length - 1; // at the closing quote
        while (++quote < done) {
            rows += view[quote] == '\n' ? ' ' : view[quote];
            quote += view[quote] == '"';
        }
    }
    return rows.append(view.substr(done));
}

std::string_view cutLine(std::string_view& text)
{
    std::string_view line = cutAt(text, '\n');
    if (line.ends_with('\r'))
        line.remove_suffix(1);
    return line;
}

std::optional<std::string_view> tabField(std::string_view line, int number)
{
    if (number < 1)
        return std::nullopt;
    for (; number > 1 && !line.empty(); --number)
        cutAt(line, '\t');
    std::string_view field = before(line, '\t');
    if (field.empty())
        return std::nullopt;
    field = field.substr(0, field.find_last_not_of(' ') + 1);
    if (field.starts_with('"'))
        field.remove_prefix(1);
    if (field.ends_with('"'))
        field.remove_suffix(1);
    return field;
}

} // namespace qorin
