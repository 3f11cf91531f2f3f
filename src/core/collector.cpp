#include "core/collector.h"

namespace qorin {

// Never destroyed: references in static variables let go after any other static variable has gone.
Collector& Collector::instance()
{
    static Collector& collector = *new Collector;
    return collector;
}

void Collector::letGo(Obj& object)
{
    if (object.roots_ > 0 || object.keeper_ || object.going_ || queue_.isInOne(object))
        return;
    const CollectLater later;
    queue_.append(object);
}

void Collector::linkAdded(const Obj& object)
{
    if (isCondemned(object))
        condemned_ = 0;
}

void Collector::resume()
{
    if (pauses_ == 1)
        while (Obj* object = queue_.first()) {
            queue_.remove(*object);
            if (!isKept(*object))
                object->go();
        }
    --pauses_;
}

bool Collector::isKept(Obj& object)
{
    // Whoever was rescued may keep others that were condemned with it.
    if (rescued_ > 0)
        condemned_ = rescued_ = 0;
    if (isCondemned(object))
        return false;
    return object.roots_ > 0 || object.keeper_ || findKeeper(object);
}

bool Collector::findKeeper(Obj& object)
{
    object.visited_ = ++visit_;
    std::vector<Visited> visited = {{&object, nullptr, 0}};
    for (std::size_t i = 0; i < visited.size(); ++i) {
        // The newest first: what lost its keeper has mostly been given another just before.
        const Ring<Reference>& references = visited[i].object->references_;
        for (Reference* link = references.last(); link; link = references.previous(*link)) {
            if (!link->isLink() || link->owner_->visited_ == visit_)
                continue;
            Obj& owner = *link->owner_;
            const bool dependent = dependsOn(owner, object);
            if (dependent && owner.roots_ == 0) {
                owner.visited_ = visit_;
                visited.push_back({&owner, link, i});
                continue;
            }
            if (dependent)
                owner.keeper_ = nullptr; // its root does as well, and leads back to nobody
            keepThrough(*link, visited, i);
            return true;
        }
    }
    condemn(visited);
    return false;
}

bool Collector::dependsOn(Obj& owner, const Obj& object) const
{
    const auto isKnown = [&](const Obj* o) { return o == &object || o->dependent_ == visit_; };
    for (const Obj* o = &owner; !isKnown(o); o = o->keeper_->owner_)
        if (!o->keeper_ || o->rank_ <= object.rank_)
            return false;
    for (Obj* o = &owner; !isKnown(o); o = o->keeper_->owner_)
        o->dependent_ = visit_;
    return true;
}

void Collector::keepThrough(Reference& link, const std::vector<Visited>& visited, std::size_t at)
{
    for (Reference* keeper = &link; keeper; at = visited[at].before) {
        visited[at].object->keeper_ = keeper;
        keeper = visited[at].link;
    }

    // Ranks fall on the way up. Whoever was visited depended on the object, so its rank is too high; the
    // first one that fits is above them, and so are all above it.
    for (const Obj* kept = visited.front().object; kept->keeper_; kept = kept->keeper_->owner_) {
        Obj& owner = *kept->keeper_->owner_;
        if (owner.rank_ < kept->rank_)
            break;
        owner.rank_ = kept->rank_ - 1;
    }
}

void Collector::condemn(const std::vector<Visited>& visited)
{
    condemned_ = visit_;
    for (std::size_t i = visited.size() - 1; i > 0; --i)
        queue_.prepend(*visited[i].object);
}

} // namespace qorin
