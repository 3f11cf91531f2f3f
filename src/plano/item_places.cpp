#include "plano/item_places.h"

#include "plano/mounting.h"
#include "plano/seating.h"

#include <algorithm>

namespace qorin {

ItemPlaces::ItemPlaces(QorObject& planogram) : planogram_(&planogram)
{
    for (SO* const instance : planogram.getSOsFromHighest())
        places_.emplace_back(*instance);
}

ItemPlaces::Place::Place(SO& item)
    : instance(&item),
      position(item.getPosition()),
      orientation(item.getOrientation()),
      scales(item.getScales()),
      frame(item.getMatrix()),
      hangs(item.getHookParent())
{
    if (const HooksAssociation* const hooks = item.getAssociation()) {
        parent = hooks->parent.get();
        parentHook = hooks->parentHook.get();
        childHook = hooks->childHook.get();
    }
}

bool ItemPlaces::Place::isKept() const
{
    const HooksAssociation* const hooks = instance->getAssociation();
    return instance->getPosition() == position && instance->getOrientation() == orientation &&
           instance->getScales() == scales && instance->getHookParent() == parent.get() &&
           (!hooks || (hooks->parentHook.get() == parentHook && hooks->childHook.get() == childHook));
}

void ItemPlaces::Place::hangAgain() const
{
    if (hangs && !(parent && parentHook && childHook)) { // gone meanwhile, or made anew
        instance->setFrame(frame);
        hookToNearest(*instance);
        return;
    }
    if (hangs)
        instance->attachAsStored(*parent, *parentHook, *childHook);
    instance->setPosition(position);
    instance->setOrientation(orientation);
    instance->setScales(scales);
}

void ItemPlaces::putBack() const
{
    std::vector<const Place*> moved;
    for (const Place& place : places_)
        if (place.instance && !place.isKept())
            moved.push_back(&place);
    for (const Place* const place : moved) // first, since one may hang now where another one hung
        place->instance->detachFromParent();
    for (const Place* const place : moved)
        place->hangAgain();
}

bool ItemPlaces::seat(const std::vector<SO*>& items) const
{
    // All hang before the first one makes others move.
    const bool areSeated =
        std::all_of(items.begin(), items.end(), [](SO* item) { return hookToNearest(*item); }) &&
        std::all_of(items.begin(), items.end(),
                    [&](SO* item) { return seatOnShelf(*planogram_, *item, Seating::MoveItem); });
    if (!areSeated)
        putBack();
    return areSeated;
}

} // namespace qorin
