// Pictures of a text, as products without a model and name plates have them on their front.
#pragma once

#include "core/str.h"
#include "pictures/mip_chain.h"

namespace qorin {

// All that it takes to draw one again, so that nobody has to store its pixels.
struct PictureText {
    Str words;
    Str fontName;
    float width = 0, height = 0; // of the surface that shows it, in millimetres, as are its letters
    float fontSize = 0;
    Color24 paper = {};
    bool isInkCentered = false;

    auto operator<=>(const PictureText&) const = default;
};

// In the proportions of its surface. Those who want the same text with as many pixels share one picture. Null
// when nothing can be drawn, and NoPictureRoom where there is no memory for it.
std::shared_ptr<PictureMips> drawText(const PictureText& text, float pixels);

// The text stands in the middle of the picture, in a font of so many millimetres at 96 dots an inch. A font
// allots room for accents and descenders; with `recenter`, the rows that really hold ink come to the middle.
// Null when nothing can be drawn: without a desktop, or for an impossible size.
std::unique_ptr<TruePicture> makeTextPicture(const Str& text, Pixel24 background, Pixel24 ink,
                                             PictureSize size, const Str& fontFamily, float fontSize,
                                             bool recenter);

// Moves the rows from the lowest to the highest one that hold another colour than the background to the
// middle of the picture, and fills the others with the background.
void centerInk(Picture24& picture, Pixel24 background);

} // namespace qorin
