#include "plano/shelf_geometry.h"

#include "core/numbers.h"
#include "plano/elements.h"
#include "plano/planogram_change.h"
#include "plano/working_sets.h"

#include <algorithm>

namespace qorin {

float frontOffset(const SO& shelf)
{
    const QorObject* const object = shelf.getObject();
    const ParentHookReference* const hook = object ? object->findParentHook(plano_hook::Product) : nullptr;
    return hook ? object->getBox().max.x - hook->getPosition().x : 0;
}

float mountBackOffset(const SO& shelf)
{
    const QorObject* const object = shelf.getObject();
    const ChildHookReference* const hook = object ? object->findChildHook(plano_hook::Shelf) : nullptr;
    return hook ? object->getBox().min.x - hook->getPosition().x : 0;
}

float mountSideOffset(const SO& shelf)
{
    const QorObject* const object = shelf.getObject();
    const ChildHookReference* const hook = object ? object->findChildHook(plano_hook::Shelf) : nullptr;
    return hook ? object->getBox().center().y - hook->getPosition().y : 0;
}

float getPegsDepth(const SO& bay)
{
    return bay.getObject() ? textToFloat(bay.getObject()->getUserDataValue("PegsDepth")) : 0;
}

Vect3 clampShelfZ(const SO& shelf, const Vect3& position)
{
    const SO* const bay = shelf.getHookParent();
    if (!bay || !bay->getObject())
        return position;
    const Str lowest = bay->getObject()->getUserDataValue("MinShelfZ"),
              highest = bay->getObject()->getUserDataValue("MaxShelfZ");
    if (lowest.empty() || highest.empty())
        return position;
    const float low = textToFloat(lowest);
    return withComponent(position, 2, Range{low, std::max(low, textToFloat(highest))}.clamp(position.z));
}

bool isStretchItem(const QorObject& item)
{
    return hasPropType(item, "SHELF STRIP") || hasPropType(item, "PANEL") || hasPropType(item, "BAY HEADER");
}

bool fitWidthToShelf(SO& instance)
{
    const SO* const parent = instance.getHookParent();
    if (!parent || !instance.getObject())
        return false;
    // Along the shelf, wherever that goes.
    const float room = computeBayBox(*parent, inverse(parent->getMatrix())).size().y,
                width = instance.getObject()->getBox().size().y;
    if (width > 0)
        instance.setScales({1, room / width, 1});
    return true;
}

void applyWidthFlag(SO& instance)
{
    constexpr int AsWideAsParent = 2;
    const QorObject* const item =
        instance.getObject() ? productInside(*instance.getObject(), Tools::Included) : nullptr;
    if (item && (getNumber(*item, "flags") & AsWideAsParent))
        fitWidthToShelf(instance);
}

bool fitToBayWidth(SO& instance)
{
    PlanogramChange change(instance);
    return fitWidthToShelf(instance) && change.settle();
}

} // namespace qorin
