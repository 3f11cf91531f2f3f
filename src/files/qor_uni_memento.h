// A snapshot of a scene. It costs as much time and memory as has changed since the last one: all snapshots of
// a scene share what is the same in them, and so they do with the scene, as far as that is large.
//
//     QorUniMemento before(shop);
//     ...
//     before.restoreIn(shop);
#pragma once

#include "files/side_change.h"

namespace qorin {

class QorUniMemento {
public:
    explicit QorUniMemento(QorUniverse& universe);

    // A new scene that is the same to the last bit, but for the settings of the one that there is now, which
    // it takes over.
    std::unique_ptr<QorUniverse> restore(QorUniverse& now);

    // Makes the scene what it was, without a new one: what has not changed stays, with all that others have
    // remembered of it. Answers false where that cannot be done; the scene is good for nothing then.
    bool restoreIn(QorUniverse& universe);
    static inline bool isAlwaysRefused = false; // for tests of what comes then

    bool isOf(const QorUniverse& universe) const;

    // Whether the scene that it was taken of is this one, and looks different by now. What has changed and
    // come back does not.
    bool isOutdated(QorUniverse& universe) const;

    // In bytes, without what the scene has as well.
    std::size_t getSize() const { return size_; }

    // There is a later snapshot, and this one counts what that does not have. The last one has nothing but
    // what the scene had a moment ago.
    void setNext(const QorUniMemento& next);

    // See SideChange. False where the scene has been made anew since.
    bool add(SideChange& change, const QorUniMemento& before, const QorUniMemento& after);

    // How large the view showed the letters in the scene, which is nothing of the scene itself. Who takes
    // back that they are larger now gets this, too.
    float fontScale = 1;

    // Whether somebody had to save the scene.
    const bool wasModified;

    bool isLaterThan(const QorUniMemento& other) const { return number_ > other.number_; }
    // How many there were by now, so that one knows later which of them were taken before.
    static std::uint64_t countTaken() { return count_; }
    bool isTakenBefore(std::uint64_t count) const { return number_ <= count; }

    const Pieces& getPieces() const { return pieces_; }

    // With which the next one goes on, for as long as somebody has it.
    const std::shared_ptr<SceneRecord>& getRecord() const { return record_; }

private:
    void returnFocus(QorUniverse& universe) const;

    std::shared_ptr<SceneRecord> record_;
    Pieces pieces_;
    std::shared_ptr<const ModelsInside> inside_;

    // What tells nothing of what the scene is: the nodes that are current in each list, the current instance,
    // and QorUniverse::Pointed. By identity.
    std::array<std::uint64_t, QorUniverse::ListCount> currentNodes_{};
    std::uint64_t currentSO_ = 0, pointed_ = 0;
    bool isPointerOnScene_ = false;

    Str folder_;
    std::size_t size_ = 0;

    NodeWatch<QorColor> defaultColor_; // which tells one scene from another
    std::uint32_t changeId_;

    static inline std::uint64_t count_ = 0;
    std::uint64_t number_ = ++count_;
};

} // namespace qorin
