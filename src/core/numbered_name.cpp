#include "core/numbered_name.h"

#include <algorithm>

namespace qorin {

namespace {

std::string_view withoutLeadingZeros(std::string_view digits)
{
    digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size()));
    return digits;
}

} // namespace

std::string_view takeTrailingNumber(std::string_view& name)
{
    const auto end = std::find_if_not(name.rbegin(), name.rend(), isDigit).base();
    const std::size_t length = static_cast<std::size_t>(end - name.begin());
    const std::string_view digits = name.substr(length);
    name = name.substr(0, length);
    return digits;
}

int compareNumbers(std::string_view a, std::string_view b)
{
    if (a.empty() || b.empty())
        return static_cast<int>(!a.empty()) - static_cast<int>(!b.empty());
    a = withoutLeadingZeros(a);
    b = withoutLeadingZeros(b);
    if (a.size() != b.size())
        return a.size() < b.size() ? -1 : 1;
    return a.compare(b);
}

int compareNumberedNames(std::string_view a, std::string_view b)
{
    const std::string_view aNumber = takeTrailingNumber(a), bNumber = takeTrailingNumber(b);
    const int bases = a.compare(b);
    return bases != 0 ? bases : compareNumbers(aNumber, bNumber);
}

Str nextNumber(std::string_view digits)
{
    Str next(withoutLeadingZeros(digits));
    const auto raised = std::find_if(next.rbegin(), next.rend(), [](char c) { return c != '9'; });
    std::fill(next.rbegin(), raised, '0');
    if (raised == next.rend())
        return '1' + next;
    ++*raised;
    return next;
}

} // namespace qorin
