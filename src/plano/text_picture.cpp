#include "plano/text_picture.h"

#include "pictures/pixel_copies.h"
#include "platform/text_drawing.h"

#include <algorithm>

namespace qorin {

namespace {

bool hasInk(const Picture24& picture, int y, Pixel24 background)
{
    for (int x = 0; x < picture.getSize().width; ++x)
        if (picture.getPixel({x, y}) != background)
            return true;
    return false;
}

} // namespace

void centerInk(Picture24& picture, Pixel24 background)
{
    const auto [width, height] = picture.getSize();
    int lowest = 0;
    while (lowest < height && !hasInk(picture, lowest, background))
        ++lowest;
    if (lowest == height)
        return;
    int highest = height - 1;
    while (!hasInk(picture, highest, background))
        --highest;

    const Picture24 before = picture;
    const int rows = highest - lowest + 1;
    const int target = (lowest + height - highest) / 2;
    picture.fillRect({0, 0, width, height}, background);
    const int fitting = std::min(rows, height - target);
    copyPixels(part(before.pixels(), {0, lowest, width, fitting}),
               part(picture.pixels(), {0, target, width, fitting}));
}

std::unique_ptr<TruePicture> makeTextPicture(const Str& text, Pixel24 background, Pixel24 ink,
                                             PictureSize size, const Str& fontFamily, float fontSize,
                                             bool recenter)
{
    const std::unique_ptr<Picture24> picture = createPicture(size);
    if (!picture)
        return nullptr;
    picture->fillRect({0, 0, size.width, size.height}, background);
    if (!drawTextCentered(*picture, text, ink, fontFamily, fontSize))
        return nullptr;
    if (recenter)
        centerInk(*picture, background);
    return toTruePicture(picture->pixels());
}

} // namespace qorin
