#include "platform/qt_images.h"

#include "pictures/pixel_copies.h"

namespace qorin {

QImage toQImage(const ConstPixelView& picture)
{
    if (picture.width <= 0 || picture.height <= 0)
        return {};
    if (picture.pixelStep == 4 && picture.stride < 0)
        return QImage(picture.row(picture.height - 1), picture.width, picture.height, -picture.stride,
                      QImage::Format_RGB32);

    QImage image(picture.width, picture.height, QImage::Format_RGB32);
    if (image.isNull())
        return {};
    image.fill(Qt::black); // sets the fourth bytes, which the copy leaves alone
    const auto line = static_cast<std::ptrdiff_t>(image.bytesPerLine());
    copyPixels(picture,
               {image.bits() + (picture.height - 1) * line, picture.width, picture.height, -line, 4});
    return image;
}

} // namespace qorin
