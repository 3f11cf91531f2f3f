// Numbers as text, and back. All of the system's numbers go through here: the routines of the C library and
// of streams follow the process's locale, which belongs to the host, and a comma as decimal sign would break
// every statement and every file.
//
// Readers skip leading blanks, take the longest decimal number that the text begins with, and give 0 when
// there is none. Words like "nan" are no numbers; what is too large becomes the largest value of its type.
#pragma once

#include "core/str.h"

#include <cstdint>

namespace qorin {

int textToInt(std::string_view text);
float textToFloat(std::string_view text);
double textToDouble(std::string_view text);

// Takes the exponent off a text that begins with one, as spreadsheets write large numbers: the "E+06" of
// "1.5E+06". Empty when there is none.
std::string_view cutExponent(std::string_view& text);

// Hexadecimal digits of either case, with or without "0x" in front.
std::uint32_t hexTextToInt(std::string_view text);

Str intToText(std::int64_t value);
Str intToHexText(std::uint32_t value);

// Six significant digits, without trailing zeros, in exponent form for the very large and small: 0.1, 1e+06.
// Never "-0"; an infinity is written as the largest finite value, and what is no number as 0.
Str floatToText(float value);
Str doubleToText(double value);

// A fixed number of digits behind the point: 3.000, -0.250. Never "-0.000".
Str decimalsToText(double value, int decimals);

// A fixed number of digits behind the point, up to 8, for the texts of panels and planograms. They are
// computed in single precision with halves rounded up, so that 2.5 is 3. A negative value keeps its sign when
// all digits are 0 (-0.00), and the digits, taken without the point, go no higher than 2147483632.
Str formatFixed(float value, int decimals);

// At least `width` characters, filled up in front; a minus sign stays behind the zeros, as in 00-5.
Str intToPaddedText(std::int64_t value, std::size_t width, char fill = '0');

} // namespace qorin
