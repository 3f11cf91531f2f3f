#include "plano/item_places.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/outlook.h"

#include <utility>

namespace qorin {

namespace {

bool areNear(const Mat4& a, const Mat4& b)
{
    constexpr float AxisTolerance = 1e-5f;
    return vectorsNear(a.origin, b.origin, SamePlace) && vectorsNear(a.linear.x, b.linear.x, AxisTolerance) &&
           vectorsNear(a.linear.y, b.linear.y, AxisTolerance) &&
           vectorsNear(a.linear.z, b.linear.z, AxisTolerance);
}

} // namespace

ItemPlaces::ItemPlaces(const std::vector<SO*>& inHand, const std::vector<SO*>& withAllOn)
{
    note(withAllOn);
    for (const SO* const item : inHand)
        places_[known_.at(item)].isInHand = true;
}

void ItemPlaces::note(const std::vector<SO*>& items)
{
    places_.reserve(places_.size() + items.size()); // to move them all again and again would take longer
    for (SO* const item : items) {
        const auto [known, isNew] = known_.try_emplace(item, places_.size());
        if (!isNew && places_[known->second].instance) // else another one had the same address
            continue;
        known->second = places_.size();
        places_.emplace_back(*item);
    }
}

ItemPlaces::Place::Place(SO& item)
    : instance(&item),
      position(item.getPosition()),
      orientation(item.getOrientation()),
      scales(item.getScales()),
      size(item.getSize()),
      frame(item.getMatrix()),
      hangs(item.getHookParent())
{
    if (const HooksAssociation* const hooks = item.getAssociation()) {
        parent = hooks->parent.get();
        parentFrame = parent->getMatrix();
        parentHook = hooks->parentHook.get();
        childHook = hooks->childHook.get();
        hookClass = parentHook->getClass();
    }
}

bool ItemPlaces::Place::hangsAsBefore() const
{
    const HooksAssociation* const hooks = instance->getAssociation();
    return instance->getHookParent() == parent.get() &&
           (!hooks || (hooks->parentHook.get() == parentHook && hooks->childHook.get() == childHook));
}

bool ItemPlaces::Place::isKept() const
{
    return instance->getPosition() == position && instance->getOrientation() == orientation &&
           instance->getScales() == scales && instance->getSize() == size && hangsAsBefore();
}

// By the same hooks, or by others of the same shelf, which has many. Unless one of the two was built anew.
bool ItemPlaces::Place::canHangAsBefore() const
{
    return hangsAsBefore() || (parent && parentHook && childHook && instance->getHookParent() == parent &&
                               &parentHook->getObject() == parent->getObject() &&
                               &childHook->getObject() == instance->getObject() &&
                               instance->canAttachTo(*parent, *parentHook, *childHook));
}

bool ItemPlaces::Place::looksKept() const
{
    return canHangAsBefore() && areNear(instance->getMatrix(), frame) &&
           (!parent || areNear(parent->getMatrix(), parentFrame));
}

void ItemPlaces::Place::hangAgain() const
{
    const SO::Thaw thaw(*instance);
    // Hooks may have been made anew meanwhile, or have gone with the parent.
    ParentHookReference* const above = parentHook || !parent || !parent->getObject()
                                           ? parentHook
                                           : parent->getObject()->findParentHook(hookClass);
    ChildHookReference* const own =
        childHook || !instance->getObject() ? childHook : instance->getObject()->findChildHook(hookClass);
    if (hangs && !(parent && above && own)) {
        instance->setFrame(frame);
        if (!parent || !hookTo(*instance, *parent)) // the next shelf may have a hook that is nearer
            hookToNearest(*instance);
        return;
    }
    if (hangs)
        instance->attachAsStored(*parent, *above, *own);
    instance->setPosition(position);
    instance->setOrientation(orientation);
    instance->setScales(scales);
    instance->setSize(size);
}

void ItemPlaces::tidy() const
{
    for (const Place& place : places_)
        if (place.instance && !place.isKept() && place.looksKept())
            place.hangAgain();
}

void ItemPlaces::pause()
{
    for (Place& place : places_)
        if (place.instance && !place.isInHand)
            place.atPause = place.instance->getMatrix();
}

void ItemPlaces::resume()
{
    for (Place& place : places_)
        if (const auto before = std::exchange(place.atPause, std::nullopt);
            before && place.instance && place.instance->getMatrix() != *before)
            place = Place(*place.instance);
}

void ItemPlaces::putBack()
{
    resume();
    std::vector<const Place*> moved;
    for (const Place& place : places_)
        if (place.instance && !place.isKept())
            moved.push_back(&place);
    for (const Place* const place : moved) // first, since one may hang now where another one hung
        place->instance->takeOffHook();
    for (const Place* const place : moved)
        place->hangAgain();
    // Another shelf may have had less room behind them. Whoever is seated next has to see them as they are.
    for (const Place* const place : moved)
        if (QorObject* const object = place->instance->getObject();
            place->hangs && object && isColumn(*object))
            fillColumn(*object);
}

} // namespace qorin
