// Pictures of a text, with which product boxes are labelled that have no picture of their own.
#pragma once

#include "core/str.h"
#include "pictures/true_picture.h"

namespace qorin {

// The text stands in the middle of the picture, in a font of so many millimetres at 96 dots an inch. A font
// allots room for accents and descenders; with `recentre`, the rows that really hold ink come to the middle.
// Null when nothing can be drawn: without a desktop, or for an impossible size.
std::unique_ptr<TruePicture> makeTextPicture(const Str& text, Pixel24 background, Pixel24 ink,
                                             PictureSize size, const Str& fontFamily, float fontSize,
                                             bool recenter);

// Moves the rows from the lowest to the highest one that hold another colour than the background to the
// middle of the picture, and fills the others with the background.
void centerInk(Picture24& picture, Pixel24 background);

} // namespace qorin
