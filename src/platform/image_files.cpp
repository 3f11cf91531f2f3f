#include "platform/image_files.h"

#include "pictures/decimation.h"
#include "pictures/image_check.h"
#include "pictures/picture_room.h"
#include "pictures/pixel_copies.h"
#include "pictures/row_strips.h"
#include "platform/qt_images.h"

#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>
#include <gif_lib.h>

#include <algorithm>
#include <cstdlib>
#include <new>
#include <vector>

namespace qorin {

namespace {

// The TIFF reader multiplies straight colours by their alpha, and what is transparent turns black. It leaves
// them alone where the file does not say what its alpha means.
void keepStraightColors(QByteArray& tiff)
{
    if (const std::size_t at =
            findStraightAlphaOfTiff({tiff.constData(), static_cast<std::size_t>(tiff.size())}))
        std::fill_n(tiff.data() + at, 2, '\0');
}

// JPEG files are made smaller in any case, PNG files only where they hold full colours row by row.
bool canReduceWhileReading(std::string_view file, std::string_view format, QImage::Format pixels)
{
    if (format == "png")
        return (pixels == QImage::Format_RGB32 || pixels == QImage::Format_ARGB32) && !isInterlacedPng(file);
    return format == "jpeg";
}

// What the reader allots for a picture that comes in this size.
std::int64_t memoryToRead(std::string_view file, std::string_view format, QImage::Format pixels,
                          PictureSize stored, PictureSize size)
{
    constexpr std::int64_t ProgressiveBytes = 3; // for each pixel, with colours at half the resolution
    return size.pixels() * QImage::toPixelFormat(pixels).bitsPerPixel() / 8 +
           (format == "jpeg" && isProgressiveJpeg(file) ? ProgressiveBytes * stored.pixels() : 0);
}

constexpr std::int64_t InFullColors = 4; // bytes for each pixel

QImage readFirstPicture(std::string_view file, const char* format, std::int64_t maxPixels, PictureRoom* room)
{
    if (std::string_view(format) == "jpeg" && !hasSoundScans(file))
        return {};
    QByteArray bytes = QByteArray::fromRawData(file.data(), static_cast<qsizetype>(file.size()));
    if (std::string_view(format) == "tiff")
        keepStraightColors(bytes);
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format);
    reader.setAutoTransform(false);
    const QSize stated = reader.size();
    const std::int64_t height =
        std::abs(std::int64_t{stated.height()}); // below 0 for a BMP from the top down
    if (!isImageSizeSound(stated.width(), height, file.size()))
        return {};

    const PictureSize stored{stated.width(), static_cast<int>(height)};
    const PictureSize wanted = sizeWithinLimits(stored, maxPixels);
    const QImage::Format pixels = reader.imageFormat();
    const bool reduces = wanted != stored && canReduceWhileReading(file, format, pixels);
    const PictureSize size = reduces ? wanted : stored;
    const std::int64_t memory = memoryToRead(file, format, pixels, stored, size);
    if (!isImageMemorySound(memory, file.size()))
        return {};
    if (room)
        room->take(PictureRoom::bytesFor(wanted) + memory + InFullColors * wanted.pixels());
    if (reduces)
        reader.setScaledSize({size.width, size.height});
    // Qt refuses to make pictures above a limit, which is the whole process's and so the host's to set. It
    // takes one that is there already.
    QImage image(size.width, size.height, pixels);
    return reader.read(&image) ? image : QImage();
}

// Works on some rows at a time, since a picture of few colours takes up to 32 times its memory in full ones.
QImage reduce(const QImage& image, PictureSize size)
{
    QImage reduced(size.width, size.height, QImage::Format_RGB32);
    if (reduced.isNull())
        return {};
    const PixelView target{reduced.bits(), size.width, size.height, reduced.bytesPerLine(), 4};
    const int factor = image.height() / size.height;
    forEachStrip(size.height, std::int64_t{image.width()} * image.height(), [&](int first, int end) {
        const int top = first * factor;
        const int bottom = end == size.height ? image.height() : end * factor;
        const QImage rows =
            image.copy(0, top, image.width(), bottom - top).convertToFormat(QImage::Format_ARGB32);
        const ConstPixelView source{rows.constBits(), rows.width(), rows.height(), rows.bytesPerLine(), 4};
        copyPixels(decimatePicture(source, {size.width, end - first})->pixels(),
                   part(target, {0, first, size.width, end - first}));
    });
    return reduced;
}

// Called from within giflib, which knows no exceptions.
int writeToText(GifFileType* gif, const GifByteType* bytes, int count) noexcept
{
    try {
        static_cast<Str*>(gif->UserData)
            ->append(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(count));
        return count;
    } catch (const std::bad_alloc&) {
        return 0;
    }
}

bool writePicture(GifFileType* gif, const QImage& image)
{
    std::vector<GifColorType> colors(256);
    for (qsizetype i = 0; i < std::min<qsizetype>(image.colorCount(), 256); ++i) {
        const QRgb color = image.color(static_cast<int>(i));
        colors[static_cast<std::size_t>(i)] = {static_cast<GifByteType>(qRed(color)),
                                               static_cast<GifByteType>(qGreen(color)),
                                               static_cast<GifByteType>(qBlue(color))};
    }
    const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(
        GifMakeMapObject(256, colors.data()), GifFreeMapObject);
    const int width = image.width();
    const int height = image.height();
    if (!map || EGifPutScreenDesc(gif, width, height, 8, 0, map.get()) == GIF_ERROR ||
        EGifPutImageDesc(gif, 0, 0, width, height, false, nullptr) == GIF_ERROR)
        return false;
    std::vector<GifPixelType> line(static_cast<std::size_t>(width)); // giflib writes into it
    for (int y = 0; y < height; ++y) {
        std::copy_n(image.constScanLine(y), width, line.data());
        if (EGifPutLine(gif, line.data(), width) == GIF_ERROR)
            return false;
    }
    return true;
}

Str encodeGif(const QImage& image)
{
    constexpr int LongestSide = 65535;
    if (image.width() > LongestSide || image.height() > LongestSide)
        return {};
    const QImage indexed = image.convertToFormat(QImage::Format_Indexed8);
    Str file;
    GifFileType* gif = indexed.isNull() ? nullptr : EGifOpen(&file, writeToText, nullptr);
    if (!gif)
        return {};
    const bool isWritten = writePicture(gif, indexed);
    return EGifCloseFile(gif, nullptr) != GIF_ERROR && isWritten ? file : Str();
}

Str encodeWithQt(const QImage& image, const char* format, int quality)
{
    QByteArray file;
    QBuffer buffer(&file);
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, format);
    if (quality >= 0)
        writer.setQuality(quality);
    return writer.write(image) ? file.toStdString() : Str();
}

} // namespace

ImagePixels decodeImage(std::string_view file, std::int64_t maxPixels, PictureRoom* room)
{
    const char* format = imageFormatOf(file);
    if (!format || !isImageWhole(file))
        return {};
    if (std::string_view(format) == "ico")
        return decodeImage(firstPictureOfIcon(file), maxPixels, room);
    QImage image = readFirstPicture(file, format, maxPixels, room);
    const PictureSize size = sizeWithinLimits({image.width(), image.height()}, maxPixels);
    if (size.width < image.width() || size.height < image.height())
        image = reduce(image, size);
    // Where alpha is multiplied into the colours, this takes it out again.
    if (image.format() != QImage::Format_RGB32)
        image.convertTo(QImage::Format_ARGB32);
    if (image.isNull())
        return {};
    const auto line = static_cast<std::ptrdiff_t>(image.bytesPerLine());
    const ConstPixelView pixels{image.constScanLine(image.height() - 1), image.width(), image.height(), -line,
                                4};
    return {pixels, std::make_shared<const QImage>(std::move(image))};
}

Str encodeImage(const ConstPixelView& picture, ImageFormat format, int quality)
{
    const QImage image = toQImage(picture);
    if (image.isNull())
        return {};
    switch (format) {
    case ImageFormat::Bmp:
        return encodeWithQt(image, "bmp", -1);
    case ImageFormat::Jpeg:
        return encodeWithQt(image, "jpeg", std::clamp(quality, 0, 100));
    case ImageFormat::Gif:
        return encodeGif(image);
    case ImageFormat::Tiff:
        return encodeWithQt(image, "tiff", -1);
    case ImageFormat::Png:
        return encodeWithQt(image, "png", -1);
    }
    return {};
}

} // namespace qorin
