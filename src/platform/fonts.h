// The fonts of the desktop, as users choose them for their labels. The desktop must have been joined.
//
// A scene may ask for a font that this system lacks. Nothing need be done about it: the desktop draws in
// another one, for the common families (Arial, Times New Roman, Courier New) in one whose letters have the
// same widths.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

// The names of the families that can be drawn in any size, each once, in the order of the alphabet.
std::vector<Str> fontFamilies();

// Whether the family itself is installed, in any letter case.
bool fontExists(const Str& family);

} // namespace qorin
