// What a snapshot of a scene keeps beside its records, since it would be slow to write, or could not be
// written at all.
#pragma once

#include "scene/keepsake.h"
#include "scene/multiverse.h"
#include "scene/qor_picture.h"
#include "scene/qor_shape.h"
#include "scene/qor_universe.h"

#include <deque>

namespace qorin {

struct SnapshotParts {
    // Of the nodes of these kinds, in the order of their records. The scene goes on with the same meshes and
    // pixels, so they take memory here only once it has others.
    std::deque<QorShape::Content> shapes;
    std::deque<QorPicture::Content> pictures;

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
};

template <class Part>
Part takeFirst(std::deque<Part>& parts)
{
    Part first = std::move(parts.front());
    parts.pop_front();
    return first;
}

} // namespace qorin
