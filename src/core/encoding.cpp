#include "core/encoding.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

namespace qorin {

namespace {

constexpr char32_t Replacement = 0xFFFD;
constexpr char32_t Invalid = 0xFFFFFFFF;

// What Windows-1252 has at 0x80 to 0x9F. All its other bytes are the character of the same number.
constexpr std::array<char16_t, 32> Windows1252 = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

// How many bytes the character has that begins with this one; 0 for a byte that begins none.
constexpr std::size_t characterLength(unsigned char first)
{
    if (first < 0x80)
        return 1;
    if (first < 0xC2 || first > 0xF4)
        return 0;
    return first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
}

// Takes the first character off a text that is not empty. Where no valid one begins, one byte goes and the
// answer is Invalid: overlong forms, surrogates and numbers beyond U+10FFFF are not valid either.
char32_t takeCharacter(std::string_view& text)
{
    const auto first = static_cast<unsigned char>(text.front());
    const std::size_t length = characterLength(first);
    const std::string_view rest = text.substr(1, length - 1);
    text.remove_prefix(1);
    if (length <= 1)
        return length == 1 ? first : Invalid;
    if (rest.size() < length - 1 || !std::all_of(rest.begin(), rest.end(), isContinuation))
        return Invalid;

    char32_t character = first & (0x7Fu >> length);
    for (const char byte : rest)
        character = character << 6 | (static_cast<unsigned char>(byte) & 0x3Fu);
    constexpr std::array<char32_t, 5> Lowest = {0, 0, 0x80, 0x800, 0x10000};
    if (character < Lowest[length] || (character >= 0xD800 && character < 0xE000) || character > 0x10FFFF)
        return Invalid;
    text.remove_prefix(rest.size());
    return character;
}

void appendUtf8(Str& text, char32_t character)
{
    const auto append = [&](unsigned byte) { text += static_cast<char>(byte); };
    if (character < 0x80) {
        append(character);
    } else if (character < 0x800) {
        append(0xC0u | character >> 6);
        append(0x80u | (character & 0x3Fu));
    } else {
        if (character < 0x10000) {
            append(0xE0u | character >> 12);
        } else {
            append(0xF0u | character >> 18);
            append(0x80u | (character >> 12 & 0x3Fu));
        }
        append(0x80u | (character >> 6 & 0x3Fu));
        append(0x80u | (character & 0x3Fu));
    }
}

// The byte of a character, or -1 when Windows-1252 does not have it.
int windows1252Byte(char32_t character)
{
    if (character < 0x80 || (character >= 0xA0 && character < 0x100))
        return static_cast<int>(character);
    const auto found = std::find(Windows1252.begin(), Windows1252.end(), character);
    return found == Windows1252.end() ? -1 : 0x80 + static_cast<int>(found - Windows1252.begin());
}

// How many bytes of ASCII the text begins with. Long texts are hardly anything else, so they are looked at
// eight bytes at a time.
std::size_t asciiLength(std::string_view text)
{
    std::size_t length = 0;
    for (std::uint64_t eight; length + sizeof eight <= text.size(); length += sizeof eight) {
        std::memcpy(&eight, text.data() + length, sizeof eight);
        if (eight & 0x8080808080808080)
            break;
    }
    while (length < text.size() && static_cast<unsigned char>(text[length]) < 0x80)
        ++length;
    return length;
}

} // namespace

bool isUtf8(std::string_view text)
{
    for (;;) {
        text.remove_prefix(asciiLength(text));
        if (text.empty())
            return true;
        if (takeCharacter(text) == Invalid)
            return false;
    }
}

Str textFromOutside(std::string_view bytes)
{
    if (isUtf8(bytes))
        return Str(bytes);
    Str text;
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        appendUtf8(text, byte >= 0x80 && byte < 0xA0 ? Windows1252[byte - 0x80] : byte);
    }
    return text;
}

namespace {

// Of a file without the mark at its beginning, which has told where the low byte of each unit stands.
Str textFromUtf16(std::string_view bytes, std::size_t lowByte)
{
    const auto takeUnit = [&] {
        const auto low = static_cast<unsigned char>(bytes[lowByte]),
                   high = static_cast<unsigned char>(bytes[1 - lowByte]);
        bytes.remove_prefix(2);
        return static_cast<char32_t>(low | high << 8);
    };
    const auto isHalf = [](char32_t unit, char32_t first) { return unit >= first && unit < first + 0x400; };
    Str text;
    char32_t pending = 0; // the first half of a character beyond U+FFFF
    while (bytes.size() >= 2) {
        const char32_t unit = takeUnit();
        const bool isSecond = isHalf(unit, 0xDC00);
        if (pending && isSecond)
            appendUtf8(text, 0x10000 + ((pending - 0xD800) << 10) + (unit - 0xDC00));
        else if (pending || isSecond)
            appendUtf8(text, Replacement);
        pending = isHalf(unit, 0xD800) ? unit : 0;
        if (!pending && !isSecond)
            appendUtf8(text, unit);
    }
    return text;
}

} // namespace

Str textFromFile(std::string_view bytes)
{
    constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF", LowFirstMark = "\xFF\xFE",
                               HighFirstMark = "\xFE\xFF";
    if (bytes.starts_with(Utf8Mark))
        bytes.remove_prefix(Utf8Mark.size());
    Str text = bytes.starts_with(LowFirstMark)    ? textFromUtf16(bytes.substr(2), 0)
               : bytes.starts_with(HighFirstMark) ? textFromUtf16(bytes.substr(2), 1)
                                                  : textFromOutside(bytes);
    replaceChar(text, '\0', ' ');
    return text;
}

Str textForFile(std::string_view text)
{
    if (asciiLength(text) == text.size())
        return Str(text);
    Str bytes;
    for (std::string_view rest = text; !rest.empty();) {
        const int byte = windows1252Byte(takeCharacter(rest));
        if (byte < 0)
            return Str(text);
        bytes += static_cast<char>(byte);
    }
    return isUtf8(bytes) ? Str(text) : bytes;
}

std::size_t toUtf16(std::string_view text, char16_t* result)
{
    char16_t* end = result;
    for (;;) {
        const std::string_view ascii = text.substr(0, asciiLength(text));
        end = std::copy(ascii.begin(), ascii.end(), end);
        text.remove_prefix(ascii.size());
        if (text.empty())
            return static_cast<std::size_t>(end - result);
        char32_t character = takeCharacter(text);
        if (character == Invalid)
            character = Replacement;
        if (character < 0x10000) {
            *end++ = static_cast<char16_t>(character);
        } else {
            character -= 0x10000;
            *end++ = static_cast<char16_t>(0xD800 + (character >> 10));
            *end++ = static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        }
    }
}

Str toUpperEverywhere(std::string_view text)
{
    // Not that of the process, which belongs to the host.
    static const locale_t Letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    Str result;
    while (!text.empty()) {
        const std::string_view before = text;
        const char32_t character = takeCharacter(text);
        if (character < 0x80)
            result += toUpper(before.front());
        else if (character == Invalid || !Letters)
            result += before.substr(0, before.size() - text.size());
        else
            appendUtf8(result, towupper_l(character, Letters));
    }
    return result;
}

bool LessIgnoringCase::operator()(std::string_view a, std::string_view b) const
{
    // Nearly all are ASCII to where they differ.
    const auto isSameLetter = [](char x, char y) { return !(x & 0x80) && toUpper(x) == toUpper(y); };
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end(), isSameLetter);
    return toUpperEverywhere({inA, a.end()}) < toUpperEverywhere({inB, b.end()});
}

std::string_view cutToLength(std::string_view text, std::size_t bytes)
{
    if (text.size() <= bytes)
        return text;
    std::size_t end = bytes;
    while (end > 0 && isContinuation(text[end]))
        --end;
    return text.substr(0, end);
}

} // namespace qorin
