// A snapshot of a scene. It takes little time and memory: what is large, meshes, pictures and the models
// inside, it shares with the scene for as long as that keeps them as they are.
//
//     QorUniMemento before(shop);
//     ...
//     std::unique_ptr<QorUniverse> shopAsItWas = before.restore();
#pragma once

#include "files/snapshot_parts.h"

namespace qorin {

class QorColor;

class QorUniMemento {
public:
    explicit QorUniMemento(QorUniverse& universe);

    // A new scene that is the same to the last bit, but for what other players have deleted since. The
    // snapshot is empty afterwards.
    std::unique_ptr<QorUniverse> restore();

    // Whether the scene that it was taken of is this one, and another one by now than it was.
    bool isOutdated(const QorUniverse& universe) const;

    // In bytes: what the snapshot takes alone.
    std::size_t getSize() const { return records_.size() + ownParts_; }

    // Whoever keeps several says which one comes next: of what that one has, too, the last one is enough.
    void setNext(const QorUniMemento& next) { ownParts_ = parts_.countBytesWithout(next.parts_); }

private:
    Str folder_;
    std::vector<std::uint8_t> records_;
    SnapshotParts parts_;
    std::size_t ownParts_ = 0;

    NodeWatch<QorColor> defaultColor_; // which tells one scene from another
    std::uint32_t changeId_;
};

} // namespace qorin
