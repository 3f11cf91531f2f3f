#include "plano/mounting.h"

#include "core/numbers.h"
#include "plano/elements.h"
#include "plano/seating.h"
#include "plano/working_sets.h"

#include <algorithm>

namespace qorin {

Mount getMount(const QorObject& object)
{
    if (hasType(object, "ProductColumn")) {
        for (const ChildHookReference& hook : object.getChildHooks()) {
            if (hook.getClass() == plano_hook::Product)
                return Mount::OnShelf;
            if (hook.getClass() == plano_hook::Peg)
                return Mount::OnPegs;
        }
    }
    return Mount::None;
}

void addMountHook(QorObject& column, Mount mount)
{
    column.addChildHook(mount == Mount::OnPegs ? plano_hook::Peg : plano_hook::Product, {}, {}, false, true);
    placeColumnHooks(column);
}

void setProductColumnMount(QorObject& column, Mount mount)
{
    if (!hasType(column, "ProductColumn"))
        return;
    column.clearHooks();
    if (mount != Mount::None)
        addMountHook(column, mount);
    if (mount == Mount::OnShelf)
        setColumnHotSpots(column);
}

bool setProductColumnMount(SO& instance, Mount mount)
{
    QorObject* const column = instance.getObject();
    if (!column || !hasType(*column, "ProductColumn"))
        return true;
    std::vector<SO*> homeless = column->getInstances();
    for (const SO* const shown : column->getInstances())
        for (SO* const carried : shown->getHookedInstances())
            homeless.push_back(carried);
    setProductColumnMount(*column, mount);
    bool isPlaced = true;
    for (SO* const item : homeless)
        isPlaced &= seatOnShelf(item->getHolder(), *item, Seating::MoveItem);
    return isPlaced;
}

std::optional<int> maxFacings(const SO& shelf)
{
    const QorObject* const object = shelf.getObject();
    if (!object || !isShelf(*object))
        return std::nullopt;
    const Str limit = object->getUserDataValue("MaxFacings");
    const int facings = textToInt(limit);
    return limit.empty() || facings < 0 ? std::nullopt : std::optional(facings);
}

int productColumnCount(const SO& shelf)
{
    const WorkSOs items = hookedItemsOf(shelf);
    return static_cast<int>(std::count_if(items.begin(), items.end(), [](const SO* item) {
        return item->getObject() && hasType(*item->getObject(), "ProductColumn");
    }));
}

bool canTakeProduct(const SO& shelf, const QorObject& item)
{
    const std::optional<int> most = hasType(item, "ProductColumn") ? maxFacings(shelf) : std::nullopt;
    return !most || productColumnCount(shelf) < *most;
}

namespace {

constexpr Vect3 HookWeights{0.001f, 1, 1};

} // namespace

std::optional<SnapTarget> findNearestShelf(const QorObject& planogram, const QorObject& item,
                                           const Vect3& point)
{
    return findNearestParent(planogram, item, point, HookWeights, canTakeProduct);
}

bool hookToNearest(SO& item)
{
    if (!snapToNearestParent(item, HookWeights, canTakeProduct))
        return false;
    item.setOrientation({}); // it has taken the turn of the shelf from which it comes along
    return true;
}

bool hookTo(SO& item, SO& shelf)
{
    item.detachFromParent();
    const Vect3 place = item.getPosition();
    const auto hooks = findSnapHooks(shelf, item, HookWeights);
    if (!hooks || !item.attachTo(shelf, *hooks->parentHook, *hooks->childHook))
        return false;
    layOnHook(item, place, true);
    item.setOrientation({});
    return true;
}

} // namespace qorin
