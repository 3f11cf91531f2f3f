#include "plano/item_places.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/mounting.h"

#include <algorithm>
#include <cmath>

namespace qorin {

ItemPlaces::ItemPlaces(QorObject& planogram) : ItemPlaces(planogram, planogram.getSOsFromHighest()) {}

ItemPlaces::ItemPlaces(QorObject& planogram, const std::vector<SO*>& only) : planogram_(&planogram)
{
    places_.reserve(only.size()); // to move them all again and again would take longer than all else
    for (SO* const instance : only)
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
           instance->getScales() == scales && hangsAsBefore();
}

bool ItemPlaces::Place::looksKept() const
{
    constexpr float Tolerance = 0.01f, AxisTolerance = 1e-5f;
    const Mat4& now = instance->getMatrix();
    return hangsAsBefore() && vectorsNear(now.origin, frame.origin, Tolerance) &&
           vectorsNear(now.linear.x, frame.linear.x, AxisTolerance) &&
           vectorsNear(now.linear.y, frame.linear.y, AxisTolerance) &&
           vectorsNear(now.linear.z, frame.linear.z, AxisTolerance);
}

void ItemPlaces::Place::hangAgain() const
{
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
}

void ItemPlaces::tidy() const
{
    for (const Place& place : places_)
        if (place.instance && !place.isKept() && place.looksKept()) {
            place.instance->setPosition(place.position);
            place.instance->setOrientation(place.orientation);
            place.instance->setScales(place.scales);
        }
}

void ItemPlaces::putBack() const
{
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
            object && hasType(*object, "ProductColumn"))
            fillColumn(*object);
}

namespace {

// Those that stand at one height are one row.
std::vector<std::vector<SO*>> sortIntoRows(const std::vector<SO*>& items)
{
    constexpr float LargestStep = 1;
    std::vector<std::vector<SO*>> rows;
    for (SO* const item : items) {
        const auto row = std::find_if(rows.begin(), rows.end(), [&](const std::vector<SO*>& others) {
            return std::abs(others.front()->getAbsolutePosition().z - item->getAbsolutePosition().z) <
                   LargestStep;
        });
        if (row == rows.end())
            rows.push_back({item});
        else
            row->push_back(item);
    }
    return rows;
}

// Side by side as they are or, where nobody has so much room, each for himself.
bool seatRow(QorObject& planogram, const std::vector<SO*>& row, const Growths& before)
{
    const ItemPlaces places(planogram);
    if (seatTogether(planogram, row, Seating::MoveItem, before))
        return true;
    places.putBack();
    return row.size() > 1 && std::all_of(row.begin(), row.end(), [&](SO* item) {
               return seatOnShelf(planogram, *item, Seating::MoveItem, before);
           });
}

} // namespace

bool ItemPlaces::seat(const std::vector<SO*>& items, const Growths& before) const
{
    // All hang before the first ones make others move.
    if (std::all_of(items.begin(), items.end(), [](SO* item) { return hookToNearest(*item); })) {
        const auto rows = sortIntoRows(items);
        if (std::all_of(rows.begin(), rows.end(),
                        [&](const std::vector<SO*>& row) { return seatRow(*planogram_, row, before); })) {
            tidy();
            return true;
        }
    }
    putBack();
    return false;
}

} // namespace qorin
