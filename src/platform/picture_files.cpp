#include "platform/picture_files.h"

#include "core/exceptions.h"
#include "core/file_names.h"
#include "os/files.h"
#include "pictures/decimation.h"
#include "pictures/picture_room.h"
#include "pictures/pixel_copies.h"
#include "pictures/tga_reader.h"

namespace qorin {

namespace {

constexpr std::size_t MaxFileBytes = std::size_t{1} << 30;

std::unique_ptr<TruePicture> makePicture(const ConstPixelView& pixels, std::int64_t maxPixels)
{
    const PictureSize size = sizeWithinLimits(sizeOf(pixels), maxPixels);
    return size == sizeOf(pixels) ? toTruePicture(pixels) : decimatePicture(pixels, size);
}

// TGA files have no mark of their own to know them by.
bool isTga(std::string_view path) { return hasExtension(path, "tga") || hasExtension(path, "1"); }

} // namespace

std::unique_ptr<TruePicture> loadPicture(std::string_view path, std::int64_t maxPixels, PictureRoom* room)
{
    const std::optional<Str> file = readWholeFile(path, MaxFileBytes);
    if (!file)
        throw Exception(fileExists(path) ? "The file cannot be read" : "There is no such file");
    if (isTga(path)) {
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(file->data());
        const TgaImage image = readTga({bytes, file->size()}); // soon done, and never much for its file
        if (room)
            room->take(PictureRoom::bytesFor(sizeWithinLimits({image.width, image.height}, maxPixels)));
        return makePicture(image.pixels(), maxPixels);
    }
    const ImagePixels image = decodeImage(*file, maxPixels, room);
    if (image.pixels.width == 0)
        throw Exception("The file is damaged, far too large, or holds no picture that can be read");
    return makePicture(image.pixels, maxPixels);
}

bool savePicture(const ConstPixelView& picture, std::string_view path, ImageFormat format, int quality)
{
    const Str file = encodeImage(picture, format, quality);
    return !file.empty() && writeWholeFile(path, file);
}

} // namespace qorin
