#include "plano/numbered_name_list.h"

#include "core/numbers.h"
#include "core/wildcard.h"

namespace qorin {

void NumberedNameList::addMatching(std::string_view text, std::string_view pattern)
{
    while (!text.empty()) {
        std::string_view name = cutAt(text, ',');
        const int number = textToInt(cutAt(name, '/'));
        addIfMatches(number, name, pattern);
    }
}

void NumberedNameList::addIfMatches(int number, std::string_view name, std::string_view pattern)
{
    if (matchWildcard(pattern, name))
        entries_.push_back({number, Str(name)});
}

} // namespace qorin
