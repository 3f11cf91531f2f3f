#include "scene/scene_changes.h"

#include <new>
#include <utility>

namespace qorin {

std::uint64_t RecordedItem::drawIdentity()
{
    static std::uint64_t last = 0;
    return ++last;
}

void SceneChanges::begin()
{
    end();
    isWanted_ = true;
}

void SceneChanges::end()
{
    isWanted_ = false;
    while (takeChanged())
        continue;
    gone_.clear();
    isGoneComplete_ = true;
}

void SceneChanges::noteGone(RecordedItem& item) noexcept
{
    item.change_.takeOut();
    if (!std::exchange(item.isRecorded_, false) || !isWanted_)
        return;
    try {
        gone_.push_back(item.getIdentity());
    } catch (const std::bad_alloc&) {
        isGoneComplete_ = false;
    }
}

RecordedItem* SceneChanges::takeChanged()
{
    RecordedItem* const item = ChangeNote<RecordedItem>::latest(changed_);
    if (item) {
        item->change_.takeOut();
        item->isRecorded_ = true;
    }
    return item;
}

std::optional<std::vector<std::uint64_t>> SceneChanges::takeGone()
{
    if (!isGoneComplete_)
        return {};
    return std::exchange(gone_, {});
}

} // namespace qorin
