#include "plano/alignment.h"

#include "plano/elements.h"
#include "plano/pile.h"
#include "plano/planogram_change.h"
#include "plano/working_sets.h"

#include <algorithm>

namespace qorin {

namespace {

using Items = std::vector<SO*>;

// What stands on another selected one comes along with that.
Items selectedIn(const QorObject& planogram)
{
    Items selected;
    for (SO& instance : planogram.getSOs()) {
        const SO* const below = instance.getHookParent();
        if (instance.isSelected() && !instance.isFrozen() && !(below && isInHand(*below)) &&
            instance.getObject() && isPlanoItem(*instance.getObject()))
            selected.push_back(&instance);
    }
    return selected;
}

// Those on bays that are turned otherwise have a left and a right of their own.
std::vector<Items> sortByOutlook(const Items& items)
{
    std::vector<Items> groups;
    for (SO* const item : items) {
        const auto group = std::find_if(groups.begin(), groups.end(), [&](const Items& others) {
            return Outlook(*others.front()).isSharedBy(*item);
        });
        if (group == groups.end())
            groups.push_back({item});
        else
            group->push_back(item);
    }
    return groups;
}

// Who has come to the end of his shelf looks for another one.
void leaveShelfAtItsEnd(SO& item, const Outlook& outlook)
{
    const SO* const shelf = item.getHookParent();
    const Box3 board = shelf ? outlook.boxOf(*shelf) : Box3();
    const float middle = outlook.boxOf(item).center().y;
    if (middle < board.min.y || middle > board.max.y)
        item.takeOffHook();
}

// Their hooks would not let them go to another height.
void moveInHeight(SO& item, float way)
{
    item.takeOffHook();
    item.setPosition(item.getPosition() + Vect3{0, 0, way});
}

// From the outermost one on. Who would stand in others stands beside them, in the order in which they were.
void alignAlongShelf(const Items& items, Side end)
{
    const Outlook outlook(*items.front());
    std::vector<Pile> piles;
    for (SO* const item : items)
        piles.emplace_back(*item, outlook);
    const auto edgeOf = [end](const Pile& pile) {
        return end == ToLeft ? pile.lowestBox().min.y : -pile.lowestBox().max.y;
    };
    std::stable_sort(piles.begin(), piles.end(),
                     [&](const Pile& a, const Pile& b) { return edgeOf(a) < edgeOf(b); });
    const float edge = edgeOf(piles.front());
    for (auto pile = piles.begin(); pile != piles.end(); ++pile) {
        pile->move(static_cast<float>(end) * (edgeOf(*pile) - edge));
        for (auto before = piles.begin(); before != pile; ++before)
            pile->moveBeside(*before, end == ToLeft ? ToRight : ToLeft);
        leaveShelfAtItsEnd(pile->lowest(), outlook);
    }
}

void alignInHeight(const Items& items, Edge edge)
{
    Box3 all;
    for (const SO* const item : items)
        all.merge(item->getBox());
    for (SO* const item : items) {
        const Box3 box = item->getBox();
        moveInHeight(*item, edge == Edge::Top ? all.max.z - box.max.z : all.min.z - box.min.z);
    }
}

enum Axis { Width = 1, Height = 2 }; // as the outlook has them

// Puts equal gaps between them.
void space(Items items, Axis axis)
{
    const Outlook outlook(*items.front());
    const auto boxOf = [&](const SO* item) { return outlook.boxOf(*item); };
    std::stable_sort(items.begin(), items.end(),
                     [&](const SO* a, const SO* b) { return boxOf(a).min[axis] < boxOf(b).min[axis]; });
    float start = boxOf(items.front()).min[axis], free = boxOf(items.back()).max[axis] - start;
    for (const SO* const item : items)
        free -= boxOf(item).size()[axis];
    const float gap = free / static_cast<float>(items.size() - 1);
    for (SO* const item : items) {
        const Box3 box = boxOf(item);
        const float way = start - box.min[axis];
        if (axis == Height)
            moveInHeight(*item, way);
        else {
            Pile(*item, outlook).move(way);
            leaveShelfAtItsEnd(*item, outlook);
        }
        start += box.size()[axis] + gap;
    }
}

} // namespace

int countSelectedItems(const QorObject& planogram) { return static_cast<int>(selectedIn(planogram).size()); }

bool alignSelected(QorObject& planogram, Edge edge)
{
    const Items items = selectedIn(planogram);
    if (items.empty())
        return false;
    PlanogramChange change(items);
    if (edge == Edge::Top || edge == Edge::Bottom) {
        alignInHeight(items, edge);
        return change.settle();
    }
    for (const Items& group : sortByOutlook(items))
        alignAlongShelf(group, edge == Edge::Left ? ToLeft : ToRight);
    return change.settleInPlace();
}

bool spaceSelected(QorObject& planogram, Along along)
{
    constexpr std::size_t Fewest = 3;
    const Items items = selectedIn(planogram);
    if (items.size() < Fewest)
        return false;
    PlanogramChange change(items);
    if (along == Along::Height) {
        space(items, Height);
        return change.settle();
    }
    for (const Items& group : sortByOutlook(items))
        if (group.size() >= Fewest)
            space(group, Width);
    return change.settleInPlace();
}

} // namespace qorin
