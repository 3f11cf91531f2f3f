// Texts, and the small cuts and edits that the parsers of the system are built from.
//
// A text is a std::string of UTF-8 bytes; functions take std::string_view. Only the letters A to Z and a to z
// have two cases, and only 0 to 9 are digits, whatever the process's locale says.
#pragma once

#include <string>
#include <string_view>

namespace qorin {

using Str = std::string;

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool isLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
constexpr bool isLetterOrDigit(char c) { return isLetter(c) || isDigit(c); }
constexpr char toUpper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
constexpr char toLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

// What a run of number characters is made of. '--2' and 'E' are such runs too: the number readers decide.
constexpr bool isNumberChar(char c)
{
    return isDigit(c) || c == '+' || c == '-' || c == '.' || c == 'E' || c == 'e';
}

Str toUpper(std::string_view text);
Str toLower(std::string_view text);
bool equalsIgnoringCase(std::string_view a, std::string_view b);

// A letter followed by letters, digits and underscores.
bool isIdentifier(std::string_view text);

std::size_t countChar(std::string_view text, char c);

// The part before the first `c`; the whole text when there is none.
std::string_view before(std::string_view text, char c);

void replaceChar(Str& text, char from, char to);
void removeChar(Str& text, char c);
void trimLeading(Str& text, char c);
void trimTrailing(Str& text, char c);

// Cuts the text at the last `c`, which goes too. Nothing happens when there is none.
void truncateAtLast(Str& text, char c);

// Each of these takes the leading part off the text and returns it; the text keeps the rest. They come in two
// forms: on a text that is being consumed, and on a view that walks over one.

// Up to the first `c`, which is dropped: 'a,b,c' gives 'a', then 'b', then 'c'.
Str cutAt(Str& text, char c);
std::string_view cutAt(std::string_view& text, char c);

// The leading run of number characters, possibly empty; and the run of all others before it.
std::string_view cutNumber(std::string_view& text);
std::string_view cutNonNumber(std::string_view& text);

} // namespace qorin
