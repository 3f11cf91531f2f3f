#include "pictures/pixel_copies.h"

#include <cstring>

namespace qorin {

namespace {

void copyPixel(const std::uint8_t* from, std::uint8_t* to)
{
    to[0] = from[0];
    to[1] = from[1];
    to[2] = from[2];
}

void copyRow(const std::uint8_t* from, int fromStep, std::uint8_t* to, int toStep, int width)
{
    for (; width > 0; --width, from += fromStep, to += toStep)
        copyPixel(from, to);
}

// Drops every fourth byte. Whole pixels of four are written, each over the last byte of the one before it;
// the last pixel of the row must not write beyond it.
void packRow(const std::uint8_t* from, std::uint8_t* to, int width)
{
    for (; width > 1; --width, from += 4, to += 3)
        std::memcpy(to, from, 4);
    copyRow(from, 4, to, 3, width);
}

} // namespace

bool holds(PictureSize size, PictureRect rect)
{
    return rect.x >= 0 && rect.y >= 0 && rect.width >= 0 && rect.height >= 0 &&
           rect.width <= size.width - rect.x && rect.height <= size.height - rect.y;
}

ConstPixelView flipped(ConstPixelView view)
{
    view.bytes = view.row(view.height - 1);
    view.stride = -view.stride;
    return view;
}

ConstPixelView mirrored(ConstPixelView view)
{
    view.bytes += std::ptrdiff_t{view.width - 1} * view.pixelStep;
    view.pixelStep = -view.pixelStep;
    return view;
}

ConstPixelView transposed(ConstPixelView view)
{
    return {view.bytes, view.height, view.width, view.pixelStep, static_cast<int>(view.stride)};
}

void copyPixels(const ConstPixelView& from, const PixelView& to)
{
    if (from.width <= 0)
        return;
    for (int y = 0; y < from.height; ++y) {
        if (from.pixelStep == 3 && to.pixelStep == 3)
            std::memcpy(to.row(y), from.row(y), std::size_t{3} * static_cast<std::size_t>(from.width));
        else if (from.pixelStep == 4 && to.pixelStep == 3)
            packRow(from.row(y), to.row(y), from.width);
        else
            copyRow(from.row(y), from.pixelStep, to.row(y), to.pixelStep, from.width);
    }
}

} // namespace qorin
