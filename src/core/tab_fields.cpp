#include "core/tab_fields.h"

#include "core/str.h"

namespace qorin {

std::string_view cutLine(std::string_view& text)
{
    std::string_view line = cutAt(text, '\n');
    if (line.ends_with('\r'))
        line.remove_suffix(1);
    return line;
}

std::optional<std::string_view> tabFieldTrimmed(std::string_view line, int number)
{
    if (number < 1)
        return std::nullopt;
    for (; number > 1 && !line.empty(); --number)
        cutAt(line, '\t');
    const std::string_view field = before(line, '\t');
    if (field.empty())
        return std::nullopt;
    return field.substr(0, field.find_last_not_of(' ') + 1);
}

std::optional<std::string_view> tabField(std::string_view line, int number)
{
    auto field = tabFieldTrimmed(line, number);
    if (field && field->starts_with('"'))
        field->remove_prefix(1);
    if (field && field->ends_with('"'))
        field->remove_suffix(1);
    return field;
}

} // namespace qorin
