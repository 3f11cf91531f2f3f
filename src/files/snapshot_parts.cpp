#include "files/snapshot_parts.h"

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

} // namespace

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
    return bytes;
}

} // namespace qorin
