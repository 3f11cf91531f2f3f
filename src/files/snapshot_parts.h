// What a snapshot of a scene keeps beside its records, since it would be slow to write, or could not be
// written at all.
#pragma once

#include "scene/keepsake.h"
#include "scene/multiverse.h"
#include "scene/qor_picture.h"
#include "scene/qor_shape.h"
#include "scene/qor_universe.h"

#include <deque>
#include <map>
#include <unordered_map>

namespace qorin {

// Pixels that only snapshots show any more. Those of a label take a small part of their memory so, and a
// planogram has hundreds, which are all drawn anew when its letters grow.
class PackedPixels {
public:
    explicit PackedPixels(const std::shared_ptr<PictureMips>& pixels);

    std::size_t countBytes() const { return bytes_.size(); }

    // The same ones for all, for as long as anybody shows them.
    std::shared_ptr<PictureMips> unpack();

private:
    const PictureSize size_;
    std::vector<std::uint8_t> bytes_;
    std::weak_ptr<PictureMips> pixels_;
};

struct SnapshotParts {
    // Of the nodes of these kinds, in the order of their records. The scene goes on with the same meshes and
    // pixels, so they take memory here only once it has others.
    std::deque<QorShape::Content> shapes;
    std::deque<QorPicture::Content> pictures;

    // In place of the pixels of some of them, by their index.
    std::map<std::size_t, std::shared_ptr<PackedPixels>> packedPictures;

    // Of all nodes, in the order in which they are numbered.
    std::deque<std::uint64_t> identities;

    // The models inside, as they are.
    std::list<QorUniRef> models;

    // What tells nothing of what the scene is: the nodes that are current, and QorUniverse::Pointed. Places
    // count from 1.
    std::array<std::uint32_t, QorUniverse::ListCount> currentNodes{}; // in each list
    struct InstancePlace {
        std::uint32_t holder = 0, place = 0;
    } pointed;
    bool isPointerOnScene = false;

    // Nodes of other models that the scene refers to, be they inside this one or another player's.
    std::deque<Keepsake> strangers;
    static constexpr std::int32_t FirstStranger = -2; // by this number, the next one by -3

    // What this takes without the meshes and pixels themselves.
    std::size_t countBytes() const
    {
        return shapes.size() * sizeof(QorShape::Content) + pictures.size() * sizeof(QorPicture::Content) +
               identities.size() * sizeof(std::uint64_t) + strangers.size() * sizeof(Keepsake);
    }

    // Whether both have the very same meshes, pixels and nodes.
    bool operator==(const SnapshotParts& other) const;

    // What those of them take that `later` does not have any more.
    std::size_t countBytesWithout(const SnapshotParts& later) const;

    // The pixels among them that take much less when they are packed.
    using Packed = std::unordered_map<const PictureMips*, std::shared_ptr<PackedPixels>>;
    Packed packPicturesWithout(const SnapshotParts& later) const;
    void usePacked(const Packed& packed);
    void unpackPictures();
};

template <class Part>
Part takeFirst(std::deque<Part>& parts)
{
    Part first = std::move(parts.front());
    parts.pop_front();
    return first;
}

} // namespace qorin
