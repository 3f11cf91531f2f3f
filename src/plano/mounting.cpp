#include "plano/mounting.h"

#include "core/numbers.h"
#include "plano/elements.h"
#include "plano/outlook.h"
#include "plano/planogram_change.h"
#include "plano/working_sets.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace qorin {

Mount getMount(const QorObject& object)
{
    if (isColumn(object)) {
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
    if (!isColumn(column))
        return;
    column.clearHooks();
    if (mount != Mount::None)
        addMountHook(column, mount);
    if (mount == Mount::OnShelf)
        setColumnHotSpots(column);
}

namespace {

// All instances of a column share its hooks, whatever planogram they stand in. Who comes first gets the
// better place, so they come in the order of the scene, each after the one that it stands on.
WorkSOs hangingByHooksOf(const std::set<const QorObject*>& columns)
{
    std::vector<const QorObject*> planograms;
    for (const QorObject* const column : columns)
        for (const SO* const item : column->getSOsShowingThis())
            if (std::ranges::find(planograms, &item->getHolder()) == planograms.end())
                planograms.push_back(&item->getHolder());
    WorkSOs found;
    for (const QorObject* const planogram : planograms)
        for (SO* const item : planogram->getSOsFromHighest())
            if (const SO* const parent = item->getHookParent();
                columns.contains(item->getObject()) || (parent && columns.contains(parent->getObject())))
                found.push_back(item);
    return found;
}

} // namespace

bool setProductColumnMount(const std::vector<SO*>& instances, Mount mount)
{
    std::set<const QorObject*> columns;
    for (const SO* const instance : instances)
        if (const QorObject* const column = instance->getObject(); column && getMount(*column) != mount)
            columns.insert(column);
    if (columns.empty())
        return true;

    const WorkSOs unhooked = hangingByHooksOf(columns);
    PlanogramChange change(unhooked);
    for (const SO* const item : unhooked)
        if (QorObject* const column = item->getObject(); columns.erase(column) > 0)
            setProductColumnMount(*column, mount);
    return change.settle();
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
        return item->getObject() && isColumn(*item->getObject());
    }));
}

bool canTakeProduct(const SO& shelf, const QorObject& item)
{
    const std::optional<int> most = isColumn(item) ? maxFacings(shelf) : std::nullopt;
    return !most || productColumnCount(shelf) < *most;
}

namespace {

constexpr Vect3 HookWeights{0.001f, 1, 1};

// An item that hangs on one whose size the user has changed keeps its own.
class KeepSize {
public:
    explicit KeepSize(SO& item) : item_(item), height_(heightOfUnit()) {}
    ~KeepSize()
    {
        constexpr float Tolerance = 1e-4f;
        if (const float now = heightOfUnit(); now > 0 && std::abs(now - height_) > Tolerance * height_)
            item_.setSize(item_.getSize() * height_ / now);
    }
    KeepSize(const KeepSize&) = delete;
    KeepSize& operator=(const KeepSize&) = delete;

private:
    float heightOfUnit() const { return length(item_.getMatrix().linear.z); }

    SO& item_;
    const float height_;
};

// Who stands on others stands over them, or he would hang in the air beside them.
LinkCondition canCarryAt(const Vect3& middle)
{
    return [middle](const SO& parent, const QorObject& item) {
        const QorObject& object = *parent.getObject();
        if (isColumn(object)) {
            const float place = (middle * inverse(parent.getMatrix())).y;
            if (place < object.getBox().min.y || place > object.getBox().max.y)
                return false;
        }
        return canTakeProduct(parent, item);
    };
}

bool reachesIntoBoard(const SO& item)
{
    const std::vector<SO*> parts = item.getHookParent()->getHookedInstances();
    return std::any_of(parts.begin(), parts.end(), [&](const SO* part) {
        return part->getObject() && isShelf(*part->getObject()) && collide(item, *part);
    });
}

// Boards lie between the pegs, too. An item that would reach into one hangs on the next peg where it does
// not. `height` is where it has been held.
void avoidBoards(SO& item, float height)
{
    const HooksAssociation* const hooks = item.getAssociation();
    if (hooks->parentHook->getClass() != plano_hook::Peg || !reachesIntoBoard(item))
        return;
    SO& bay = *hooks->parent.get();
    ParentHookReference& nearest = *hooks->parentHook.get();
    ChildHookReference& own = *hooks->childHook.get();
    const Vect3 place = item.getAbsolutePosition();
    const auto hangs = [&](ParentHookReference& peg) {
        if (!item.attachTo(bay, peg, own))
            return false;
        layOnHook(item, place, false);
        return true;
    };
    std::multimap<float, ParentHookReference*> pegs; // by how far away they are
    for (ParentHookReference& peg : bay.getObject()->getParentHooks())
        if (peg.getClass() == plano_hook::Peg)
            pegs.emplace(std::abs((peg.getPosition() * bay.getMatrix()).z - own.getPosition().z - height),
                         &peg);
    for (const auto& [distance, peg] : pegs) {
        if (hangs(*peg) && !reachesIntoBoard(item))
            return;
    }
    hangs(nearest);
}

} // namespace

std::optional<NearestParent> findNearestShelf(const QorObject& planogram, const QorObject& item,
                                              const Vect3& point)
{
    return findNearestParent(planogram, item, point, HookWeights, canCarryAt(point));
}

bool hookAt(SO& item, const Vect3& point)
{
    const KeepSize keepSize(item);
    const auto nearest = findNearestShelf(item.getHolder(), *item.getObject(), point);
    if (!nearest || !item.attachTo(*nearest->parent, *nearest->hooks.parentHook, *nearest->hooks.childHook))
        return false;
    layOnHook(item, point, true);
    avoidBoards(item, point.z - nearest->hooks.childHook->getPosition().z);
    return true;
}

bool hookToNearest(SO& item)
{
    if (!item.getObject())
        return false;
    const KeepSize keepSize(item);
    const float height = item.getAbsolutePosition().z;
    if (!snapToNearestParent(item, HookWeights, canCarryAt(item.getBox().center())))
        return false;
    item.setOrientation({}); // it has taken the turn of the shelf from which it comes along
    avoidBoards(item, height);
    return true;
}

bool hookTo(SO& item, SO& shelf)
{
    const KeepSize keepSize(item);
    item.takeOffHook();
    const Vect3 place = item.getPosition();
    const auto hooks = findSnapHooks(shelf, item, HookWeights);
    if (!hooks || !item.attachTo(shelf, *hooks->parentHook, *hooks->childHook))
        return false;
    layOnHook(item, place, true);
    item.setOrientation({});
    avoidBoards(item, place.z);
    return true;
}

} // namespace qorin
