#include "view/progress_bar.h"

#include "pictures/picture24.h"

#include <algorithm>

namespace qorin {

void drawProgressBar(Picture24& picture, float fraction)
{
    constexpr Pixel24 Done{192, 192, 192}, ToCome{64, 64, 64}, Outline{};
    const auto [width, height] = picture.getSize();
    const int smallerSide = std::min(width, height);
    if (smallerSide < 10)
        return;
    const int thickness = roundToInt(0.05 * smallerSide), margin = thickness;
    const int length = width - 2 * margin, done = roundToInt(fraction * static_cast<float>(length));
    const int left = margin, right = width - margin - 1;
    const int bottom = height - margin - thickness, top = height - margin - 1;
    picture.blendRect({left, bottom, done, thickness}, Done, 0.5f);
    picture.blendRect({left + done, bottom, length - done, thickness}, ToCome, 0.5f);
    picture.drawLine({left, bottom}, {right, bottom}, Outline);
    picture.drawLine({left, top}, {right, top}, Outline);
    picture.drawLine({left, bottom}, {left, top}, Outline);
    picture.drawLine({right, bottom}, {right, top}, Outline);
}

} // namespace qorin
