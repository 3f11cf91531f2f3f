#include "core/str.h"

#include <algorithm>

namespace qorin {

namespace {

// Takes the first `length` bytes off the text.
std::string_view take(std::string_view& text, std::size_t length)
{
    const std::string_view taken = text.substr(0, length);
    text.remove_prefix(taken.size());
    return taken;
}

template <class Convert>
Str converted(std::string_view text, Convert convert)
{
    Str result(text);
    std::transform(result.begin(), result.end(), result.begin(), convert);
    return result;
}

} // namespace

Str toUpper(std::string_view text)
{
    return converted(text, [](char c) { return toUpper(c); });
}

Str toLower(std::string_view text)
{
    return converted(text, [](char c) { return toLower(c); });
}

bool equalsIgnoringCase(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return toLower(x) == toLower(y); });
}

bool isIdentifier(std::string_view text)
{
    return !text.empty() && isLetter(text.front()) &&
           std::all_of(text.begin(), text.end(), [](char c) { return isLetterOrDigit(c) || c == '_'; });
}

std::size_t countChar(std::string_view text, char c)
{
    return static_cast<std::size_t>(std::count(text.begin(), text.end(), c));
}

std::string_view before(std::string_view text, char c) { return text.substr(0, text.find(c)); }

void replaceChar(Str& text, char from, char to) { std::replace(text.begin(), text.end(), from, to); }

void removeChar(Str& text, char c) { std::erase(text, c); }

void trimLeading(Str& text, char c) { text.erase(0, text.find_first_not_of(c)); }

void trimTrailing(Str& text, char c) { text.erase(text.find_last_not_of(c) + 1); }

void truncateAtLast(Str& text, char c)
{
    if (const auto last = text.rfind(c); last != Str::npos)
        text.erase(last);
}

std::string_view cutAt(std::string_view& text, char c)
{
    const std::string_view part = take(text, text.find(c));
    take(text, 1);
    return part;
}

Str cutAt(Str& text, char c)
{
    std::string_view rest = text;
    Str part(cutAt(rest, c));
    text.erase(0, text.size() - rest.size());
    return part;
}

std::string_view cutNumber(std::string_view& text)
{
    const auto end = std::find_if_not(text.begin(), text.end(), isNumberChar);
    return take(text, static_cast<std::size_t>(end - text.begin()));
}

std::string_view cutNonNumber(std::string_view& text)
{
    const auto end = std::find_if(text.begin(), text.end(), isNumberChar);
    return take(text, static_cast<std::size_t>(end - text.begin()));
}

} // namespace qorin
