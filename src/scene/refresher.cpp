#include "scene/refresher.h"

#include <utility>

namespace qorin {

namespace {

// The first of those that have a new stamp and have not passed it on yet. They wait here and not on the call
// stack, since scenes nest as deep as their files say. And they are chained to each other, since a destructor
// that tells of a change must not run out of memory.
Refresher* firstWaiting = nullptr;

bool isPassingOn = false;

} // namespace

std::uint32_t Refresher::drawChangeId()
{
    // Nothing has 0 but what never changed.
    static std::uint32_t last = 0;
    return ++last != 0 ? last : ++last;
}

Refresher* Refresher::takeWaiting()
{
    Refresher* const next = firstWaiting;
    if (next) {
        firstWaiting = next->nextWaiting_;
        next->isWaiting_ = false;
    }
    return next;
}

bool Refresher::propagate(std::uint32_t changeId)
{
    if (changeId_ == changeId)
        return false;
    changeId_ = changeId;
    if (!std::exchange(isWaiting_, true))
        nextWaiting_ = std::exchange(firstWaiting, this);
    if (isPassingOn)
        return true;

    const struct PassingOn {
        PassingOn() { isPassingOn = true; }
        ~PassingOn()
        {
            isPassingOn = false;
            while (takeWaiting()) // nobody, unless somebody threw
                continue;
        }
    } passingOn;
    while (Refresher* const next = takeWaiting()) {
        const std::uint32_t id = next->changeId_;
        next->refresh(id);
        if (next->parent_)
            next->parent_->propagate(id);
    }
    return true;
}

} // namespace qorin
