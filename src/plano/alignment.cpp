#include "plano/alignment.h"

#include "objects/qor_object.h"
#include "objects/snapping.h"

#include <algorithm>

namespace qorin {

namespace {

std::vector<SO*> selectedIn(const QorObject& planogram)
{
    std::vector<SO*> selected;
    for (SO& instance : planogram.getSOs())
        if (instance.isSelected() && instance.getObject())
            selected.push_back(&instance);
    return selected;
}

void shift(SO& instance, int axis, float way)
{
    setPositionAt(instance, instance.getAbsolutePosition() + withComponent({}, axis, way), false);
}

} // namespace

int countSelected(const QorObject& planogram) { return static_cast<int>(selectedIn(planogram).size()); }

void alignSelected(const QorObject& planogram, Edge edge)
{
    const int axis = edge == Edge::Left || edge == Edge::Right ? 1 : 2;
    const bool isHighEnd = edge == Edge::Right || edge == Edge::Top;
    const auto edgeOf = [&](const SO* item) {
        const Box3 box = item->getBox();
        return isHighEnd ? box.max[axis] : box.min[axis];
    };
    const std::vector<SO*> items = selectedIn(planogram);
    if (items.empty())
        return;
    float outermost = edgeOf(items.front());
    for (const SO* const item : items)
        outermost = isHighEnd ? std::max(outermost, edgeOf(item)) : std::min(outermost, edgeOf(item));
    for (SO* const item : items)
        shift(*item, axis, outermost - edgeOf(item));
}

void spaceSelected(const QorObject& planogram, Along along)
{
    const int axis = along == Along::Shelf ? 1 : 2;
    std::vector<SO*> items = selectedIn(planogram);
    if (items.size() < 3)
        return;
    std::stable_sort(items.begin(), items.end(), [axis](const SO* a, const SO* b) {
        return a->getBox().min[axis] < b->getBox().min[axis];
    });
    float free = items.back()->getBox().max[axis] - items.front()->getBox().min[axis];
    for (const SO* const item : items)
        free -= item->getBox().size()[axis];
    const float gap = free / static_cast<float>(items.size() - 1);
    float start = items.front()->getBox().min[axis];
    for (SO* const item : items) {
        shift(*item, axis, start - item->getBox().min[axis]);
        start += item->getBox().size()[axis] + gap;
    }
}

} // namespace qorin
