// Where text changes its form: at the borders to hosts, files and UTF-16, and nowhere else.
//
// Inside, text is UTF-8. Older hosts and stored files hold Windows-1252. The five bytes that it leaves open
// stand for themselves (0x81 is U+0081), so that every byte has a character and every text comes back as it
// was.
#pragma once

#include "core/str.h"

namespace qorin {

bool isUtf8(std::string_view text);

// A byte inside a character of more than one byte, not its first.
constexpr bool isContinuation(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

// A text from a host or a file: UTF-8 is taken as it is, anything else is read as Windows-1252.
Str textFromOutside(std::string_view bytes);

// A whole text file: UTF-8, Windows-1252, or UTF-16 where the mark at its beginning says so, which
// spreadsheets call "Unicode text". The mark itself is left out, and a zero is a blank: hosts would take it
// for the end of the text.
Str textFromFile(std::string_view bytes);

// A text for a model file: Windows-1252 where that holds all of it and cannot be mistaken for UTF-8, so that
// older readers see their characters; else UTF-8.
Str textForFile(std::string_view text);

// Bytes that are no UTF-8 become U+FFFD. There must be room for as many characters as the text has bytes; the
// answer is how many there are.
std::size_t toUtf16(std::string_view text, char16_t* result);

// For texts that are the same but for their letters' case, in all alphabets. Words that the system itself
// knows need no more than toUpper().
Str toUpperEverywhere(std::string_view text);

// The order of such texts, for maps and sets that take all spellings of one for the same, and keep the first.
// References of products are compared so everywhere, since databases and spreadsheets do it, too.
struct LessIgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// The longest beginning of at most `bytes` bytes that does not end inside a character.
std::string_view cutToLength(std::string_view text, std::size_t bytes);

} // namespace qorin
