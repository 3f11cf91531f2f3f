#include "files/snapshot_parts.h"

#include "files/packing.h"
#include "pictures/picture_room.h"
#include "pictures/pixel_copies.h"

#include <unordered_set>

namespace qorin {

namespace {

std::size_t bytesOf(const std::vector<ShapeVertex>& vertices)
{
    return vertices.capacity() * sizeof(ShapeVertex);
}

std::size_t bytesOf(const std::vector<ShapeFace>& faces)
{
    std::size_t bytes = faces.capacity() * sizeof(ShapeFace);
    for (const ShapeFace& face : faces)
        bytes += face.neighbours.capacity() * sizeof(std::uint32_t);
    return bytes;
}

std::size_t bytesOf(const VideoFile& file) { return file.bytes.size(); }

std::size_t bytesOf(const PictureMips& mips)
{
    const PictureSize size = mips.picture().getSize();
    return std::size_t{3} * static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height);
}

// Calls `visit` with everything that the scene and its snapshots share.
template <class Visit>
void visitShared(const SnapshotParts& parts, Visit visit)
{
    for (const QorShape::Content& shape : parts.shapes) {
        visit(*shape.vertices);
        visit(*shape.faces);
    }
    for (const QorPicture::Content& picture : parts.pictures) {
        if (picture.mips)
            visit(*picture.mips);
        if (picture.videoData)
            visit(*picture.videoData);
    }
}

PixelView viewOf(std::vector<std::uint8_t>& plain, PictureSize size)
{
    return {plain.data(), size.width, size.height, std::ptrdiff_t{3} * size.width, 3};
}

} // namespace

PackedPixels::PackedPixels(const std::shared_ptr<PictureMips>& pixels)
    : size_(pixels->picture().getSize()),
      pixels_(pixels)
{
    std::vector<std::uint8_t> plain(bytesOf(*pixels));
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

bool SnapshotParts::operator==(const SnapshotParts& other) const
{
    const auto addresses = [](const SnapshotParts& parts) {
        std::vector<const void*> all;
        visitShared(parts, [&](const auto& shared) { all.push_back(&shared); });
        for (const QorUniRef& model : parts.models)
            all.push_back(model.universe.get());
        for (const Keepsake& stranger : parts.strangers)
            all.push_back(stranger.get());
        return all;
    };
    return identities == other.identities && addresses(*this) == addresses(other);
}

std::size_t SnapshotParts::countBytesWithout(const SnapshotParts& later) const
{
    std::unordered_set<const void*> known;
    visitShared(later, [&](const auto& shared) { known.insert(&shared); });
    std::size_t bytes = 0;
    visitShared(*this, [&](const auto& shared) {
        if (known.insert(&shared).second)
            bytes += bytesOf(shared);
    });
    for (const auto& [index, packed] : packedPictures)
        if (known.insert(packed.get()).second)
            bytes += packed->countBytes();
    return bytes;
}

SnapshotParts::Packed SnapshotParts::packPicturesWithout(const SnapshotParts& later) const
{
    constexpr std::size_t LeastGain = 4; // photographs stay as they are
    std::unordered_set<const PictureMips*> known{nullptr};
    for (const QorPicture::Content& picture : later.pictures)
        known.insert(picture.mips.get());
    Packed all;
    for (const QorPicture::Content& picture : pictures)
        if (known.insert(picture.mips.get()).second) {
            auto packed = std::make_shared<PackedPixels>(picture.mips);
            if (packed->countBytes() * LeastGain < bytesOf(*picture.mips))
                all.emplace(picture.mips.get(), std::move(packed));
        }
    return all;
}

void SnapshotParts::usePacked(const Packed& packed)
{
    for (std::size_t i = 0; i < pictures.size(); ++i)
        if (const auto found = packed.find(pictures[i].mips.get()); found != packed.end()) {
            packedPictures.emplace(i, found->second);
            pictures[i].mips = nullptr;
        }
}

void SnapshotParts::unpackPictures()
{
    for (const auto& [index, packed] : packedPictures)
        pictures[index].mips = packed->unpack();
    packedPictures.clear();
}

} // namespace qorin
