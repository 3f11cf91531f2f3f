// A snapshot of a scene. It takes little time and memory: what is large, meshes, pictures and the models
// inside, it shares with the scene for as long as that keeps them as they are.
//
//     QorUniMemento before(shop);
//     ...
//     std::unique_ptr<QorUniverse> shopAsItWas = before.restore(shop);
#pragma once

#include "files/snapshot_parts.h"

namespace qorin {

class QorColor;

class QorUniMemento {
public:
    explicit QorUniMemento(QorUniverse& universe);

    // A new scene that is the same to the last bit, but for the settings of the one that there is now, which
    // it takes over. The snapshot is empty afterwards.
    std::unique_ptr<QorUniverse> restore(QorUniverse& now);

    // Makes the scene what it was, without a new one: what has not changed stays, with all that others have
    // remembered of it. Answers false where that cannot be done; the scene is good for nothing then.
    bool restoreIn(QorUniverse& universe);

    bool isOf(const QorUniverse& universe) const;

    // Whether the scene that it was taken of is this one, and looks different by now. What has changed and
    // come back does not.
    bool isOutdated(QorUniverse& universe) const;

    // As QorUniverse::shows.
    bool shows(const Str& file) const;

    // In bytes, without what the scene has as well.
    std::size_t getSize() const
    {
        return records_.size() + parts_.countBytes() + modelColors_.size() * sizeof(ModelColor) + leftBytes_;
    }

    // How large the view showed the letters in the scene, which is nothing of the scene itself. Who takes
    // back that they are larger now gets this, too.
    float fontScale = 1;

    // Whether somebody had to save the scene.
    const bool wasModified;

    bool isLaterThan(const QorUniMemento& other) const { return number_ > other.number_; }
    // How many there were by now, so that one knows later which of them were taken before.
    static std::uint64_t countTaken() { return count_; }
    bool isTakenBefore(std::uint64_t count) const { return number_ <= count; }

    // There is a later snapshot. What that one does not have, the scene has left to this one, and to those
    // before it: all of them use what is packed.
    SnapshotParts::Packed packWithout(const QorUniMemento& next) const
    {
        return parts_.packPicturesWithout(next.parts_);
    }
    void usePacked(const SnapshotParts::Packed& packed) { parts_.usePacked(packed); }
    void setNext(const QorUniMemento& next) { leftBytes_ = parts_.countBytesWithout(next.parts_); }

private:
    bool hasSameNodes(QorUniverse& universe) const;
    bool isSameAs(const QorUniMemento& other) const;
    void restoreModelColors();
    void giveAwayCopies();

    // A planner drops others on the models inside, which are shared as they are.
    struct ModelColor {
        NodeWatch<QorColor> color;
        Vect3 rgb;
        bool operator==(const ModelColor& other) const;
    };

    Str folder_;
    std::vector<std::uint8_t> records_; // packed
    std::uint32_t plainSize_ = 0;
    SnapshotParts parts_;
    std::vector<ModelColor> modelColors_;
    std::size_t leftBytes_ = 0;

    NodeWatch<QorColor> defaultColor_; // which tells one scene from another
    std::uint32_t changeId_;

    static inline std::uint64_t count_ = 0;
    std::uint64_t number_ = ++count_;
};

} // namespace qorin
