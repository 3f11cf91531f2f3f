#include "files/hangers.h"

namespace qorin {

void Hangers::add(const Hanger& hanger)
{
    if (hanger.isWhole() && places_.try_emplace(hanger.child, entries_.size()).second)
        entries_.push_back({hanger});
}

void Hangers::attach()
{
    std::vector<const Hanger*> chain;
    for (Entry& lowest : entries_) {
        for (Entry* entry = &lowest; entry && !entry->isDone; entry = find(*entry->hanger.parent)) {
            entry->isDone = true;
            chain.push_back(&entry->hanger);
        }
        for (; !chain.empty(); chain.pop_back())
            chain.back()->child->attachAsStored(*chain.back()->parent, *chain.back()->parentHook,
                                                *chain.back()->childHook);
    }
}

Hangers::Entry* Hangers::find(const SO& child)
{
    const auto place = places_.find(&child);
    return place == places_.end() ? nullptr : &entries_[place->second];
}

} // namespace qorin
