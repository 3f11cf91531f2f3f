#include "scene/text_picture.h"

#include "os/shared_files.h"
#include "pictures/picture_room.h"
#include "pictures/pixel_copies.h"
#include "platform/text_drawing.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

bool hasInk(const Picture24& picture, int y, Pixel24 background)
{
    for (int x = 0; x < picture.getSize().width; ++x)
        if (picture.getPixel({x, y}) != background)
            return true;
    return false;
}

std::unique_ptr<TruePicture> draw(const PictureText& text, float pixels)
{
    const float aspect = std::clamp(text.width / (text.height + 1e-6f), 1e-3f, 1e3f),
                width = std::sqrt(pixels * aspect);
    const PictureSize size{static_cast<int>(width + 0.5f), static_cast<int>(width / aspect + 0.5f)};
    PictureRoom room;
    room.take(PictureRoom::bytesFor(size));
    constexpr Color24 Black = Color24::rgb(0, 0, 0), White = Color24::rgb(255, 255, 255);
    const float luminance = dot(text.paper.toFloats(), {0.3f, 0.59f, 0.11f});
    return makeTextPicture(text.words, text.paper, luminance > 0.5f ? Black : White, size, text.fontName,
                           0.368f * text.fontSize * width / text.width, text.isInkCentered);
}

} // namespace

std::shared_ptr<PictureMips> drawText(const PictureText& text, float pixels)
{
    static auto& pictures = *new SharedFiles<std::pair<PictureText, float>, PictureMips>;
    if (!(text.width / text.height > 0) || std::isnan(text.fontSize)) // as a damaged file may say
        return nullptr;
    return pictures.get({text, pixels}, [&]() -> std::shared_ptr<PictureMips> {
        auto picture = draw(text, pixels);
        return picture ? std::make_shared<PictureMips>(std::move(picture)) : nullptr;
    });
}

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
