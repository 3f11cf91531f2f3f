// Copying pixels from one picture into another, also turned and mirrored.
//
// A view can be turned without touching a pixel: `copyPixels(mirrored(picture), target)` reads each row from
// its right end. Turns are put together from the three below: `mirrored(flipped(view))` is half a turn.
#pragma once

#include "pictures/picture_geometry.h"
#include "pictures/pixel_view.h"

namespace qorin {

inline PictureSize sizeOf(const ConstPixelView& view) { return {view.width, view.height}; }

bool holds(PictureSize size, PictureRect rect);

// A rectangle of the picture, which must hold it.
template <class View>
View part(View view, PictureRect rect)
{
    view.bytes = view.row(rect.y) + std::ptrdiff_t{rect.x} * view.pixelStep;
    view.width = rect.width;
    view.height = rect.height;
    return view;
}

// The top row becomes the bottom row.
ConstPixelView flipped(ConstPixelView view);

// The left column becomes the right column.
ConstPixelView mirrored(ConstPixelView view);

// Rows become columns: the pixel at (x, y) comes to (y, x).
ConstPixelView transposed(ConstPixelView view);

// Both have the same size, and do not overlap.
void copyPixels(const ConstPixelView& from, const PixelView& to);

} // namespace qorin
