#include "plano/alignment.h"

#include "plano/elements.h"
#include "plano/item_places.h"

#include <algorithm>

namespace qorin {

namespace {

std::vector<SO*> selectedIn(const QorObject& planogram)
{
    std::vector<SO*> selected;
    for (SO& instance : planogram.getSOs())
        if (instance.isSelected() && instance.getObject() && isPlanoItem(*instance.getObject()))
            selected.push_back(&instance);
    return selected;
}

// Takes the item off its hook, which would not let it go to another height.
void shift(SO& item, int axis, float way)
{
    item.takeOffHook();
    item.setPosition(item.getPosition() + withComponent({}, axis, way));
}

} // namespace

int countSelectedItems(const QorObject& planogram) { return static_cast<int>(selectedIn(planogram).size()); }

bool alignSelected(QorObject& planogram, Edge edge)
{
    const int axis = edge == Edge::Left || edge == Edge::Right ? 1 : 2;
    const bool isHighEnd = edge == Edge::Right || edge == Edge::Top;
    const std::vector<SO*> items = selectedIn(planogram);
    const ItemPlaces places(planogram);
    const Growths growths = growthsOf(planogram, items);
    Box3 all;
    for (const SO* const item : items)
        all.merge(item->getBox());
    for (SO* const item : items) {
        const Box3 box = item->getBox();
        shift(*item, axis, isHighEnd ? all.max[axis] - box.max[axis] : all.min[axis] - box.min[axis]);
    }
    return places.seat(items, growths);
}

bool spaceSelected(QorObject& planogram, Along along)
{
    const int axis = along == Along::Shelf ? 1 : 2;
    std::vector<SO*> items = selectedIn(planogram);
    if (items.size() < 3)
        return false;
    const ItemPlaces places(planogram);
    const Growths growths = growthsOf(planogram, items);
    std::stable_sort(items.begin(), items.end(), [axis](const SO* a, const SO* b) {
        return a->getBox().min[axis] < b->getBox().min[axis];
    });
    float start = items.front()->getBox().min[axis], free = items.back()->getBox().max[axis] - start;
    for (const SO* const item : items)
        free -= item->getBox().size()[axis];
    const float gap = free / static_cast<float>(items.size() - 1);
    for (SO* const item : items) {
        const Box3 box = item->getBox();
        shift(*item, axis, start - box.min[axis]);
        start += box.size()[axis] + gap;
    }
    return places.seat(items, growths);
}

} // namespace qorin
