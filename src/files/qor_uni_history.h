// Snapshots of a scene, to go back to one after the other. There are as many of the latest as a number of
// bytes allows.
#pragma once

#include "files/qor_uni_memento.h"

#include <deque>
#include <functional>

namespace qorin {

class QorUniHistory {
public:
    explicit QorUniHistory(std::size_t budget) : budget_(budget) {}

    // A change that takes long hands over the snapshot from its beginning. It takes the place of later ones:
    // what was done in the middle of a drag goes back together with it. One that is larger than the whole
    // budget does not stay.
    void push(std::shared_ptr<QorUniMemento> memento);

    // The next snapshot goes on from this one, also when nobody keeps it: the first one looks at everything.
    void goOnFrom(const QorUniMemento& memento) { record_ = memento.getRecord(); }

    // What has changed between these is no step, and stays when others go back: see SideChange.
    void addToAll(const QorUniMemento& before, const QorUniMemento& after);

    // Answers whether there were any.
    bool dropLaterThan(const QorUniMemento& memento);

    // The latest one, or null.
    std::shared_ptr<QorUniMemento> latest() const { return memos_.empty() ? nullptr : memos_.back(); }
    std::shared_ptr<QorUniMemento> pop();

    // For those who hear of a change, and not of its undo: a reply that is added while the scene changes is
    // called once that has gone back.
    void addReply(std::function<void()> reply);
    void replyAfter(const QorUniMemento& restored);

    std::size_t count() const { return memos_.size(); }
    void clear()
    {
        memos_.clear();
        record_.reset();
        replies_.clear();
    }

private:
    void trim();

    struct Reply {
        std::uint64_t mementos; // that had been taken by then
        std::function<void()> call;
    };

    const std::size_t budget_;
    std::deque<std::shared_ptr<QorUniMemento>> memos_; // the latest one last
    std::vector<Reply> replies_;                       // so, too
    std::shared_ptr<SceneRecord> record_;
};

} // namespace qorin
