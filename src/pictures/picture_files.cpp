#include "pictures/picture_files.h"

#include "core/file_names.h"
#include "core/trace.h"
#include "os/download.h"
#include "os/files.h"
#include "pictures/decimation.h"
#include "pictures/pixel_copies.h"
#include "pictures/tga_reader.h"

namespace qorin {

namespace {

constexpr std::size_t MaxFileBytes = std::size_t{1} << 30;

std::unique_ptr<TruePicture> makePicture(const ConstPixelView& pixels, std::int64_t maxPixels)
{
    if (pixels.width <= 0 || pixels.height <= 0)
        return nullptr;
    const PictureSize size = sizeWithinLimits(sizeOf(pixels), maxPixels);
    return size == sizeOf(pixels) ? toTruePicture(pixels) : decimatePicture(pixels, size);
}

// TGA files have no mark of their own to know them by.
bool isTga(std::string_view path) { return hasExtension(path, "tga") || hasExtension(path, "1"); }

} // namespace

Str findPictureFile(std::string_view storedName, std::string_view sceneFolder)
{
    const Str location = resolveStoredPath(storedName, sceneFolder);
    if (!isAddress(location))
        return location;
    Str file;
    return downloadToCache(nullptr, location, {}, file) ? file : Str();
}

std::unique_ptr<TruePicture> loadPicture(std::string_view path, std::int64_t maxPixels)
{
    try {
        const std::optional<Str> file = readWholeFile(path, MaxFileBytes);
        if (!file)
            return nullptr;
        if (isTga(path)) {
            const auto* bytes = reinterpret_cast<const std::uint8_t*>(file->data());
            return makePicture(readTga({bytes, file->size()}).pixels(), maxPixels);
        }
        const ImagePixels image = decodeImage(*file);
        return makePicture(image.pixels, maxPixels);
    } catch (const std::exception& reason) {
        traceMessage(Str(path) + ": " + reason.what());
        return nullptr;
    }
}

bool savePicture(const ConstPixelView& picture, std::string_view path, ImageFormat format, int quality)
{
    const Str file = encodeImage(picture, format, quality);
    return !file.empty() && writeWholeFile(path, file);
}

} // namespace qorin
