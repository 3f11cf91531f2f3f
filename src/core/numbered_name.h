// Names that end in a number, as Box2 and Box10. The number is told by its digits, so that it may be of any
// length, and zeros in front of it do not count: Box007 has the number of Box7.
#pragma once

#include "core/str.h"

namespace qorin {

// Takes the digits at the end off the name; empty when there are none.
std::string_view takeTrailingNumber(std::string_view& name);

// Less than, equal to or greater than 0 as the first number is below, equal to or above the second. No digits
// at all come before 0.
int compareNumbers(std::string_view a, std::string_view b);

// Orders by the text before the number, then by the number: Box, Box0, Box2, Box10.
int compareNumberedNames(std::string_view a, std::string_view b);

// The number after this one; 1 after no digits.
Str nextNumber(std::string_view digits);

// For containers of numbers.
struct NumberLess {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return compareNumbers(a, b) < 0; }
};

} // namespace qorin
