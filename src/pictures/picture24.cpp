#include "pictures/picture24.h"

#include "pictures/pixel_copies.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>

namespace qorin {

namespace {

constexpr std::uint32_t Black = 0xFF000000;

template <class Change>
void forEachPixel(const PixelView& view, Change change)
{
    for (int y = 0; y < view.height; ++y) {
        std::uint8_t* pixel = view.row(y);
        for (int x = 0; x < view.width; ++x, pixel += 4)
            change(pixel);
    }
}

void write(std::uint8_t* pixel, Pixel24 color)
{
    pixel[0] = color.blue;
    pixel[1] = color.green;
    pixel[2] = color.red;
}

} // namespace

Picture24::Picture24(PictureSize size)
    : size_{std::max(size.width, 0), std::max(size.height, 0)},
      memory_(static_cast<std::size_t>(size_.pixels()), Black)
{
    touch();
}

void Picture24::touch()
{
    static std::atomic<std::uint64_t> latest = 0;
    stamp_ = ++latest;
}

std::uint8_t* Picture24::firstRow()
{
    auto* top = reinterpret_cast<std::uint8_t*>(memory_.data());
    return memory_.empty() ? top : top + (size_.height - 1) * bytesPerLine();
}

PixelView Picture24::inside(PictureRect rect)
{
    const int left = std::max(rect.x, 0);
    const int bottom = std::max(rect.y, 0);
    const auto right = std::min<std::int64_t>(std::int64_t{rect.x} + rect.width, size_.width);
    const auto top = std::min<std::int64_t>(std::int64_t{rect.y} + rect.height, size_.height);
    if (right <= left || top <= bottom)
        return {};
    return part(pixels(), {left, bottom, static_cast<int>(right) - left, static_cast<int>(top) - bottom});
}

void Picture24::clear()
{
    touch();
    std::fill(memory_.begin(), memory_.end(), Black);
}

void Picture24::setPixel(PicturePoint point, Pixel24 color)
{
    write(pixels().row(point.y) + std::ptrdiff_t{4} * point.x, color);
}

Pixel24 Picture24::getPixel(PicturePoint point) const
{
    const std::uint8_t* pixel = pixels().row(point.y) + std::ptrdiff_t{4} * point.x;
    return {pixel[0], pixel[1], pixel[2]};
}

void Picture24::fillRect(PictureRect rect, Pixel24 color)
{
    forEachPixel(inside(rect), [color](std::uint8_t* pixel) { write(pixel, color); });
}

void Picture24::blendRect(PictureRect rect, Pixel24 color, float weight)
{
    forEachPixel(inside(rect), [=](std::uint8_t* pixel) {
        write(pixel, blendColorLinear(color, {pixel[0], pixel[1], pixel[2]}, weight));
    });
}

void Picture24::greyRect(PictureRect rect)
{
    forEachPixel(inside(rect), [](std::uint8_t* pixel) {
        const auto grey = static_cast<std::uint8_t>((luminance(pixel) + 50) / 100);
        write(pixel, {grey, grey, grey});
    });
}

void Picture24::drawLine(PicturePoint from, PicturePoint to, Pixel24 color)
{
    color.blue = std::max<std::uint8_t>(color.blue, 1);
    const int stepX = to.x < from.x ? -1 : 1;
    const int stepY = to.y < from.y ? -1 : 1;
    const int dx = std::abs(to.x - from.x);
    const int dy = std::abs(to.y - from.y);
    const bool flat = dx > dy;
    const int longer = flat ? dx : dy;
    const int shorter = flat ? dy : dx;

    // Runs below zero when the line has come half a pixel off its way along the shorter side. Very short
    // lines would miss their end with the larger start.
    int error = std::min(longer / 2 + 1, longer - 1);
    for (int i = 0; i <= longer; ++i) {
        if (holds(size_, {from.x, from.y, 1, 1}))
            setPixel(from, color);
        error -= shorter;
        const bool aside = error < 0;
        if (aside)
            error += longer;
        from.x += flat || aside ? stepX : 0;
        from.y += !flat || aside ? stepY : 0;
    }
}

bool Picture24::rectHasZeroBlue(PictureRect rect) const
{
    const ConstPixelView view = const_cast<Picture24*>(this)->inside(rect);
    for (int y = 0; y < view.height; ++y) {
        const std::uint8_t* row = view.row(y);
        for (int x = 0; x < view.width; ++x)
            if (row[4 * x] == 0)
                return true;
    }
    return false;
}

std::unique_ptr<Picture24> createPicture(PictureSize size)
{
    if (size.width <= 0 || size.height <= 0 || size.width > MaxPictureSide || size.height > MaxPictureSide ||
        size.pixels() > MaxPicturePixels)
        return nullptr;
    try {
        return std::make_unique<Picture24>(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

} // namespace qorin
