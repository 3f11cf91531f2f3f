#include "pictures/color_planes.h"

#include <algorithm>
#include <cstring>

namespace qorin {

namespace {

// Cuts off what is behind the point.
std::int32_t toByte(float value)
{
    return static_cast<std::int32_t>(std::min(255.0f, std::max(0.0f, value)));
}

} // namespace

void rgbToPlanes(const ConstPixelView& picture, int x, int y, PlaneBlocks& planes)
{
    for (int i = 0; i < 64; ++i) {
        const int column = std::min(x + i % 8, picture.width - 1),
                  row = std::min(y + i / 8, picture.height - 1);
        const std::uint8_t* pixel = picture.row(row) + column * picture.pixelStep;
        const float blue = pixel[0] / 255.0f, green = pixel[1] / 255.0f, red = pixel[2] / 255.0f;
        planes[0].values[i] = 0.3f * red + 0.59f * green + 0.11f * blue;
        planes[1].values[i] = 0.5f * red - 0.23f * green - 0.27f * blue;
        planes[2].values[i] = 0.2f * red - 0.5f * green + 0.3f * blue;
    }
}

void planesToRgb(const PlaneBlocks& planes, const PixelView& picture, int x, int y)
{
    const int columns = std::min(8, picture.width - x), rows = std::min(8, picture.height - y);
    for (int row = 0; row < rows; ++row) {
        // All eight pixels at once, also those that are dropped: the compiler does so side by side.
        const int first = 8 * (y + row == picture.height - 1 ? 7 : row);
        std::int32_t colors[8];
        for (int i = 0; i < 8; ++i) {
            const float brightness = 255 * planes[0].values[first + i] + 0.5f;
            const float b = planes[1].values[first + i], c = planes[2].values[first + i];
            colors[i] = toByte(brightness - 335 * b + 455 * c) | toByte(brightness - 85 * b - 170 * c) << 8 |
                        toByte(brightness + 290 * b + 167.5f * c) << 16;
        }
        std::uint8_t* pixel = picture.row(y + row) + x * picture.pixelStep;
        for (int i = 0; i < columns; ++i, pixel += picture.pixelStep)
            std::memcpy(pixel, &colors[i], 3);
    }
}

} // namespace qorin
