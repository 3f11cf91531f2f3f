#include "scene/refresher.h"

#include <vector>

namespace qorin {

namespace {

// Those that have a new stamp and have not passed it on yet. They wait here and not on the call stack, since
// scenes nest as deep as their files say.
std::vector<Refresher*>& waiting()
{
    static std::vector<Refresher*>& instance = *new std::vector<Refresher*>;
    return instance;
}

bool isPassingOn = false;

struct PassingOn {
    PassingOn() { isPassingOn = true; }
    ~PassingOn()
    {
        isPassingOn = false;
        waiting().clear(); // empty, unless somebody threw
    }
};

} // namespace

std::uint32_t Refresher::drawChangeId()
{
    // Nothing has 0 but what never changed.
    static std::uint32_t last = 0;
    return ++last != 0 ? last : ++last;
}

bool Refresher::propagate(std::uint32_t changeId)
{
    if (changeId_ == changeId)
        return false;
    changeId_ = changeId;
    waiting().push_back(this);
    if (isPassingOn)
        return true;

    const PassingOn passingOn;
    while (!waiting().empty()) {
        Refresher& next = *waiting().back();
        waiting().pop_back();
        const std::uint32_t id = next.changeId_;
        next.refresh(id);
        if (next.parent_)
            next.parent_->propagate(id);
    }
    return true;
}

} // namespace qorin
