#include "pictures/true_picture.h"

#include "pictures/pixel_copies.h"
#include "pictures/row_strips.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace qorin {

namespace {

std::atomic<std::int64_t> memoryTotal{0};

void draw(const ConstPixelView& picture, PicturePoint point, Picture24& target)
{
    const PictureRect place{point.x, point.y, picture.width, picture.height};
    if (holds(target.getSize(), place))
        copyPixels(picture, part(target.pixels(), place));
}

// 127 where both are equally bright, 0 and 254 for a step between black and white.
std::uint8_t slope(int before, int here)
{
    constexpr int White = 25500;
    return static_cast<std::uint8_t>((254 * (White + here - before) + White) / (2 * White));
}

void mapBumps(const ConstPixelView& from, int first, int end, const PixelView& to)
{
    const auto width = static_cast<std::size_t>(from.width);
    std::vector<int> here(width);
    std::vector<int> below(width);
    const auto readRow = [&](int y, std::vector<int>& row) {
        for (std::size_t x = 0; x < width; ++x)
            row[x] = luminance(from.row(y) + 3 * x);
    };

    readRow((first > 0 ? first : from.height) - 1, below);
    for (int y = first; y < end; ++y, std::swap(here, below)) {
        readRow(y, here);
        std::uint8_t* pixel = to.row(y);
        int left = here.back();
        for (std::size_t x = 0; x < width; ++x, pixel += 3) {
            pixel[0] = static_cast<std::uint8_t>((here[x] + 50) / 100);
            pixel[1] = slope(below[x], here[x]);
            pixel[2] = slope(left, here[x]);
            left = here[x];
        }
    }
}

} // namespace

TruePicture::TruePicture(PictureSize size, bool hasOneRow)
    : size_{std::max(size.width, 0), std::max(size.height, 0)},
      stride_(hasOneRow ? 0 : rowBytes()),
      memory_(static_cast<std::uint8_t*>(allocateLarge(static_cast<std::size_t>(bytes()))),
              {static_cast<std::size_t>(bytes())})
{
    memoryTotal += bytes();
}

TruePicture::TruePicture(PictureSize size) : TruePicture(size, false) {}

TruePicture::TruePicture(PictureSize size, const std::uint8_t* color) : TruePicture(size, true)
{
    for (int x = 0; x <= size_.width; ++x)
        std::copy_n(color, 3, pixels().bytes + std::ptrdiff_t{3} * x);
}

TruePicture::~TruePicture() { memoryTotal -= bytes(); }

std::int64_t getPicturesMemory() { return memoryTotal; }

void TruePicture::wrapBorder()
{
    const PixelView view = pixels();
    if (view.width == 0 || view.height == 0)
        return;
    for (int y = 0; y < view.height; ++y)
        std::memcpy(view.row(y) + 3 * std::ptrdiff_t{view.width}, view.row(y), 3);
    std::memcpy(view.row(view.height), view.row(0), static_cast<std::size_t>(rowBytes()));
}

std::unique_ptr<TruePicture> toTruePicture(const ConstPixelView& source, bool reverseRows)
{
    auto picture = std::make_unique<TruePicture>(sizeOf(source));
    const ConstPixelView from = reverseRows ? flipped(source) : source;
    forEachStrip(from.height, sizeOf(from).pixels(), [&](int first, int end) {
        const PictureRect rows{0, first, from.width, end - first};
        copyPixels(part(from, rows), part(picture->pixels(), rows));
    });
    picture->wrapBorder();
    return picture;
}

std::unique_ptr<TruePicture> TruePicture::copyRectFlipped(PictureRect rect) const
{
    return holds(size_, rect) ? toTruePicture(flipped(part(pixels(), rect))) : nullptr;
}

std::unique_ptr<TruePicture> TruePicture::copyRectMirrored(PictureRect rect) const
{
    return holds(size_, rect) ? toTruePicture(mirrored(part(pixels(), rect))) : nullptr;
}

std::unique_ptr<TruePicture> TruePicture::copyRectTransposed(PictureRect rect) const
{
    return holds(size_, rect) ? toTruePicture(transposed(part(pixels(), rect))) : nullptr;
}

std::unique_ptr<TruePicture> TruePicture::copyRectRotated(PictureRect rect) const
{
    return holds(size_, rect) ? toTruePicture(mirrored(flipped(transposed(part(pixels(), rect))))) : nullptr;
}

void TruePicture::drawInto(PicturePoint point, Picture24& target) const { draw(pixels(), point, target); }

void TruePicture::drawIntoTurnedClockwise(PicturePoint point, Picture24& target) const
{
    draw(flipped(transposed(pixels())), point, target);
}

void TruePicture::drawIntoTurnedHalf(PicturePoint point, Picture24& target) const
{
    draw(mirrored(flipped(pixels())), point, target);
}

void TruePicture::drawIntoTurnedCounterClockwise(PicturePoint point, Picture24& target) const
{
    draw(mirrored(transposed(pixels())), point, target);
}

std::unique_ptr<TruePicture> TruePicture::makeBumpMap(const TruePicture& source)
{
    if (source.hasOneRow()) {
        const auto brightness = static_cast<std::uint8_t>((luminance(source.pixels().bytes) + 50) / 100);
        const std::uint8_t flat[]{brightness, slope(0, 0), slope(0, 0)};
        return std::make_unique<TruePicture>(source.getSize(), flat);
    }
    auto map = std::make_unique<TruePicture>(source.getSize());
    if (source.size_.pixels() == 0)
        return map;
    forEachStrip(source.height(), source.size_.pixels(),
                 [&](int first, int end) { mapBumps(source.pixels(), first, end, map->pixels()); });
    map->wrapBorder();
    return map;
}

} // namespace qorin
