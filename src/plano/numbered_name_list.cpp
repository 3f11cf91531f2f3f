#include "plano/numbered_name_list.h"

#include "core/numbers.h"
#include "core/wildcard.h"

#include <algorithm>

namespace qorin {

namespace {

// Whether the text begins like "12/". Some hosts put blanks behind the commas.
bool beginsWithNumber(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    return digits > 0 && text.substr(digits).starts_with('/');
}

} // namespace

void NumberedNameList::addMatching(std::string_view text, std::string_view pattern)
{
    while (!text.empty()) {
        const bool hasNumber = beginsWithNumber(text);
        std::string_view entry = text;
        cutAt(text, ',');
        while (!text.empty() && !beginsWithNumber(text)) // a comma in the name
            cutAt(text, ',');
        entry.remove_suffix(text.size());
        entry = entry.substr(0, entry.find_last_not_of(", ") + 1);
        const int number = textToInt(cutAt(entry, '/'));
        if (hasNumber)
            addIfMatches(number, entry, pattern);
    }
}

void NumberedNameList::addIfMatches(int number, std::string_view name, std::string_view pattern)
{
    if (matchWildcard(pattern, name))
        entries_.push_back({number, Str(name)});
}

} // namespace qorin
