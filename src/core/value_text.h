// The values of properties as text, and back: 'True', '[ 1 ; 2 ]', '640 x 480', '255,128,0', '1,0,0.5'.
// Integers and reals alone are in core/numbers.h.
//
// Readers take one run of number characters after the other; whatever stands between them separates. A number
// that is missing is 0. A text that begins with a separator has no first number, except for a range.
#pragma once

#include "core/color24.h"
#include "core/str.h"
#include "core/vect_math.h"

#include <cstdint>

namespace qorin {

struct DoubleRange {
    double low = 0, high = 0;
};

struct ShortPair {
    std::int16_t first = 0, second = 0;
};

// True for all that begins with a T of either case.
bool textToBool(std::string_view text);
Str boolToText(bool value);

// The ends may come in either order; a single number is both of them.
DoubleRange textToDoubleRange(std::string_view text);
Str doubleRangeToText(const DoubleRange& range);

// Rounded, and within 0 to 10000; a single number is both of them.
ShortPair textToShortPair(std::string_view text);
Str shortPairToText(ShortPair pair);

// Red, green and blue, rounded and within 0 to 255.
Color24 textToColor24(std::string_view text);
Str color24ToText(Color24 color);

Vect3 textToVect3(std::string_view text);
Str vector2ToText(const Vect2& vector);
Str vector3ToText(const Vect3& vector);

} // namespace qorin
