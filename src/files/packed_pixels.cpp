#include "files/packed_pixels.h"

#include "files/packing.h"
#include "pictures/picture_room.h"
#include "pictures/pixel_copies.h"

namespace qorin {

namespace {

PixelView viewOf(std::vector<std::uint8_t>& plain, PictureSize size)
{
    return {plain.data(), size.width, size.height, std::ptrdiff_t{3} * size.width, 3};
}

} // namespace

std::size_t countBytes(const PictureMips& mips)
{
    const PictureSize size = mips.picture().getSize();
    return std::size_t{3} * static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height);
}

PackedPixels::PackedPixels(const std::shared_ptr<PictureMips>& pixels)
    : size_(pixels->picture().getSize()),
      pixels_(pixels)
{
    std::vector<std::uint8_t> plain(qorin::countBytes(*pixels));
    copyPixels(pixels->picture().pixels(), viewOf(plain, size_));
    bytes_ = packLzo(plain);
    bytes_.shrink_to_fit();
}

std::shared_ptr<PictureMips> PackedPixels::unpack()
{
    std::shared_ptr<PictureMips> pixels = pixels_.lock();
    if (!pixels) {
        PictureRoom room;
        room.take(PictureRoom::bytesFor(size_));
        const auto plainSize = std::uint32_t{3} * static_cast<std::uint32_t>(size_.width * size_.height);
        Unpacked unpacked = qorin::unpack(Packing::Lzo, bytes_, plainSize);
        pixels = std::make_shared<PictureMips>(toTruePicture(viewOf(unpacked.plain, size_)));
        pixels_ = pixels;
    }
    return pixels;
}

} // namespace qorin
