// Texts drawn into pictures, on the user-interface thread.
#pragma once

#include "core/str.h"
#include "pictures/picture24.h"

namespace qorin {

// In the middle of the picture, in lines as long as its width, at 96 dots an inch. What has no room there is
// left out, with dots in its place. Where the family is missing, the desktop's nearest one is taken: a label
// in another font can still be read. False when there is no desktop.
bool drawTextCentered(Picture24& picture, const Str& text, Pixel24 color, const Str& family,
                      float millimetres);

} // namespace qorin
