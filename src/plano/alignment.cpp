#include "plano/alignment.h"

#include "plano/elements.h"
#include "plano/pile.h"
#include "plano/planogram_change.h"

#include <algorithm>

namespace qorin {

namespace {

using Items = std::vector<SO*>;

// What stands on another selected one comes along with that.
Items selectedIn(const QorObject& planogram)
{
    Items selected;
    for (SO& instance : planogram.getSOs()) {
        const SO* below = instance.getHookParent();
        while (below && !below->isSelected())
            below = below->getHookParent();
        if (instance.isSelected() && !instance.isFrozen() && !below && instance.getObject() &&
            isPlanoItem(*instance.getObject()))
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

// Takes the item off its hook, which would not let it go to another height.
void shift(SO& item, const Vect3& way)
{
    item.takeOffHook();
    item.setPosition(item.getPosition() + way);
}

// From the outermost one on. Who would stand in others stands beside them, in the order in which they were.
void alignAlongShelf(const Items& items, Side end)
{
    const Outlook outlook(*items.front());
    std::vector<Pile> piles;
    for (SO* const item : items) {
        item->takeOffHook();
        piles.emplace_back(*item, outlook);
    }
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
    }
}

void alignInHeight(const Items& items, Edge edge)
{
    Box3 all;
    for (const SO* const item : items)
        all.merge(item->getBox());
    for (SO* const item : items) {
        const Box3 box = item->getBox();
        shift(*item, {0, 0, edge == Edge::Top ? all.max.z - box.max.z : all.min.z - box.min.z});
    }
}

// Puts equal gaps between them along an axis of the outlook.
void space(Items items, int axis)
{
    const Outlook outlook(*items.front());
    const Vect3 direction = axis == 1 ? outlook.toRight() : Vect3{0, 0, 1};
    const auto boxOf = [&](const SO* item) { return outlook.boxOf(*item); };
    std::stable_sort(items.begin(), items.end(),
                     [&](const SO* a, const SO* b) { return boxOf(a).min[axis] < boxOf(b).min[axis]; });
    float start = boxOf(items.front()).min[axis], free = boxOf(items.back()).max[axis] - start;
    for (const SO* const item : items)
        free -= boxOf(item).size()[axis];
    const float gap = free / static_cast<float>(items.size() - 1);
    for (SO* const item : items) {
        const Box3 box = boxOf(item);
        shift(*item, direction * (start - box.min[axis]));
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
    if (edge == Edge::Top || edge == Edge::Bottom)
        alignInHeight(items, edge);
    else
        for (const Items& group : sortByOutlook(items))
            alignAlongShelf(group, edge == Edge::Left ? ToLeft : ToRight);
    return change.settle();
}

bool spaceSelected(QorObject& planogram, Along along)
{
    constexpr std::size_t Fewest = 3;
    const Items items = selectedIn(planogram);
    if (items.size() < Fewest)
        return false;
    PlanogramChange change(items);
    if (along == Along::Height)
        space(items, 2);
    else
        for (const Items& group : sortByOutlook(items))
            if (group.size() >= Fewest)
                space(group, 1);
    return change.settle();
}

} // namespace qorin
