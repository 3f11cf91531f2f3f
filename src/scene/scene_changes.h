// What has changed in a scene since somebody asked last, for those who keep a record of it.
//
// Nodes and instances are noted as they change, in a chain that takes no memory. Of those that go, only the
// identities can be told.
#pragma once

#include "scene/change_note.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace qorin {

// A node, or an instance in an object.
class RecordedItem : public SceneItem {
public:
    // A number that no other one has, but for its like in a scene that an undo brings back.
    std::uint64_t getIdentity() const { return identity_; }
    void setIdentity(std::uint64_t identity) { identity_ = identity; }

    static std::uint64_t drawIdentity();

protected:
    RecordedItem& operator=(const RecordedItem&) { return *this; }

private:
    friend class SceneChanges;

    std::uint64_t identity_ = drawIdentity();
    ChangeNote<RecordedItem> change_{*this};
    bool isRecorded_ = false;
};

class SceneChanges {
public:
    // Nothing is noted while nobody wants to know. Who begins has to look at everything himself.
    void begin();
    void end();

    void note(RecordedItem& item)
    {
        if (isWanted_ && !item.change_.isInChain())
            item.change_.putInto(changed_);
    }
    // It leaves the scene.
    void noteGone(RecordedItem& item) noexcept;

    // The next one that has changed, or null. From now on it counts as known.
    RecordedItem* takeChanged();
    static void setKnown(RecordedItem& item) { item.isRecorded_ = true; }

    // Of those that were known. Nothing when there was no memory for them: then it is time to begin anew.
    std::optional<std::vector<std::uint64_t>> takeGone();

private:
    SceneItem changed_;
    std::vector<std::uint64_t> gone_;
    bool isWanted_ = false, isGoneComplete_ = true;
};

} // namespace qorin
