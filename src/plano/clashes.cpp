#include "plano/clashes.h"

#include "plano/elements.h"
#include "plano/outlook.h"
#include "plano/working_sets.h"

#include <algorithm>
#include <functional>

namespace qorin {

namespace {

void addClash(Clashes& clashes, const SO& a, const SO& b, float overlap)
{
    if (overlap > 0)
        clashes[std::less<>()(&a, &b) ? std::pair(&a, &b) : std::pair(&b, &a)] = overlap;
}

void addClashes(Clashes& clashes, const Group& group, const Group& other)
{
    if (!group.around.overlaps(other.around, TouchTolerance))
        return;
    for (const SO* const part : group.parts)
        if (part->getBox().overlaps(other.around, TouchTolerance))
            for (const SO* const next : other.parts)
                addClash(clashes, *part, *next, overlapOf(*part, *next));
}

// Strips, labels and the like are not in anybody's way.
bool isSolid(const QorObject& object)
{
    return isShelf(object) || holdsProducts(object) || isBay(object) || roleOf(object) == ElementRole::Side;
}

// Nothing stands on it, and it stands on a shelf.
bool standsAlone(const SO& item)
{
    const SO* const parent = item.getHookParent();
    return item.getHookedInstances().empty() && parent && isShelf(*parent->getObject());
}

bool mayReachThrough(const SO& product, const SO& board)
{
    return holdsProducts(*product.getObject()) && standsAlone(product) && isShelf(*board.getObject());
}

bool mayBeTiltedInto(const SO& a, const SO& b)
{
    const auto isProduct = [](const SO& part) { return holdsProducts(*part.getObject()); };
    if (isProduct(a) && isProduct(b))
        return false;
    return (!isProduct(a) || standsAlone(a)) && (!isProduct(b) || standsAlone(b));
}

} // namespace

bool areKnown(const Clashes& clashes, const Clashes& before)
{
    return std::all_of(clashes.begin(), clashes.end(), [&](const auto& clash) {
        const auto known = before.find(clash.first);
        return known != before.end() && clash.second < known->second + TouchTolerance;
    });
}

void Group::add(const SO& part)
{
    parts.push_back(&part);
    around.merge(part.getBox());
}

Clashes findClashes(const SO& shelf)
{
    Group own, others;
    for (const SO& part : shelf.getHolder().getSOs())
        if (part.getObject() && isSolid(*part.getObject()) && &part != shelf.getHookParent())
            (part.hangsOn(shelf) ? own : others).add(part);
    Clashes clashes;
    addClashes(clashes, others, own);
    return clashes;
}

void forgiveTilt(Clashes& clashes)
{
    std::erase_if(clashes,
                  [](const auto& clash) { return mayBeTiltedInto(*clash.first.first, *clash.first.second); });
}

void forgiveReach(Clashes& clashes, const Clashes& before)
{
    std::erase_if(clashes, [&](const auto& clash) {
        const auto& [a, b] = clash.first;
        return before.contains(clash.first) && (mayReachThrough(*a, *b) || mayReachThrough(*b, *a));
    });
}

StandingBay::StandingBay(SO& standing) : bay(&standing), box(computeBayBox(standing))
{
    for (const SO* const item : withHookedItems(standing)) {
        const QorObject* const object = item->getObject();
        if (object && isShelf(*object))
            boards.add(*item);
        if (!object || !holdsProducts(*object))
            continue;
        products.add(*item);
        if (item->getHookParent() == bay)
            onPegs.add(*item);
    }
    around = box;
    around.merge(products.around);
    around.merge(boards.around);
}

Clashes findClashes(const StandingBay& bay, const StandingBay& other)
{
    Clashes clashes;
    if (bay.box.overlaps(other.box, TouchTolerance))
        addClash(clashes, *bay.bay, *other.bay, overlapOf(*bay.bay, *other.bay, computeBayBox));
    addClashes(clashes, bay.products, other.products);
    addClashes(clashes, bay.onPegs, other.boards);
    addClashes(clashes, bay.boards, other.onPegs);
    return clashes;
}

Clashes findBaysInEachOther(const QorObject& planogram, PartsUntil known)
{
    std::vector<StandingBay> bays;
    for (SO* const bay : baysOf(planogram))
        if (known.include(*bay))
            bays.emplace_back(*bay);
    std::ranges::sort(bays, {}, [](const StandingBay& bay) { return bay.around.min.y; });
    Clashes clashes;
    std::vector<const StandingBay*> besides; // those that reach as far to the right as the next one begins
    for (const StandingBay& bay : bays) {
        std::erase_if(besides,
                      [&](const StandingBay* other) { return other->around.max.y < bay.around.min.y; });
        for (const StandingBay* const other : besides)
            clashes.merge(findClashes(bay, *other));
        besides.push_back(&bay);
    }
    return clashes;
}

} // namespace qorin
