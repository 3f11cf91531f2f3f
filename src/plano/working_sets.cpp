#include "plano/working_sets.h"

#include "plano/elements.h"
#include "plano/outlook.h"

#include <algorithm>

namespace qorin {

namespace {

class SortedByKey {
public:
    void add(SO& instance, float key) { found_.emplace_back(key, &instance); }

    WorkSOs take()
    {
        std::reverse(found_.begin(), found_.end());
        std::stable_sort(found_.begin(), found_.end(),
                         [](const auto& a, const auto& b) { return a.first < b.first; });
        WorkSOs sorted;
        for (const auto& [key, instance] : found_)
            sorted.push_back(instance);
        return sorted;
    }

private:
    std::vector<std::pair<float, SO*>> found_;
};

// A product whose model cannot be read has no box, and its place in the row all the same.
float startOf(const SO& item, const Outlook& outlook)
{
    const Box3 box = outlook.boxOf(item);
    return box.valid() ? box.min.y : (item.getMatrix().origin * outlook.fromScene()).y;
}

template <class IsWanted>
WorkSOs hookedFromTop(const SO& parent, IsWanted isWanted)
{
    SortedByKey found;
    for (SO* const hooked : parent.getHookedInstances())
        if (hooked->getObject() && isWanted(*hooked->getObject()))
            found.add(*hooked, -hooked->getAbsolutePosition().z);
    return found.take();
}

} // namespace

WorkSOs baysOf(const QorObject& planogram, Bays which)
{
    SortedByKey bays;
    for (SO& instance : planogram.getSOs()) {
        const QorObject* const object = instance.getObject();
        if (object && isBay(*object) && (which == Bays::All || !standsFree(instance)))
            bays.add(instance, instance.getAbsolutePosition().y);
    }
    return bays.take();
}

bool standsFree(const SO& bay) { return bay.getObject()->getProperties().has("free", "1"); }

WorkSOs shelvesOf(const SO& bay) { return hookedFromTop(bay, isShelf); }
WorkSOs toolsOf(const SO& bay) { return hookedOfKind(bay, ElementKind::Tool); }
WorkSOs hookedColumnsOf(const SO& bay) { return hookedOfKind(bay, ElementKind::Column); }

WorkSOs hookedOfKind(const SO& parent, ElementKind kind)
{
    return hookedFromTop(parent, [&](const QorObject& object) { return kindOf(object) == kind; });
}

WorkSOs hookedItemsOf(const SO& parent)
{
    SortedByKey items;
    std::vector<std::pair<SO*, float>> rest;
    const Outlook outlook(parent);
    for (SO* const hooked : parent.getHookedInstances())
        rest.emplace_back(hooked, startOf(*hooked, outlook));
    while (!rest.empty()) {
        const auto [item, key] = rest.back();
        rest.pop_back();
        items.add(*item, key);
        // A little further to the right, so that it comes right behind what it hangs on.
        for (SO* const hooked : item->getHookedInstances())
            rest.emplace_back(hooked, key + 0.1f);
    }
    return items.take();
}

WorkSOs hookedProductsOf(const SO& parent)
{
    WorkSOs items = hookedItemsOf(parent);
    std::erase_if(items,
                  [](const SO* item) { return !item->getObject() || !productInside(*item->getObject()); });
    return items;
}

WorkSOs withHookedItems(SO& parent)
{
    WorkSOs items{&parent};
    for (std::size_t i = 0; i < items.size(); ++i)
        for (SO* const hooked : items[i]->getHookedInstances())
            items.push_back(hooked);
    return items;
}

WorkSOs PartsUntil::takeOthers(QorObject& planogram) const
{
    WorkSOs others;
    const List<SO>& parts = planogram.getSOs();
    for (SO* part = parts.getLast(); part && !include(*part); part = parts.previous(*part))
        others.push_back(part);
    return others;
}

bool isInHand(const SO& instance)
{
    const SO* holder = &instance;
    while (holder && !holder->isSelected())
        holder = holder->getHookParent();
    return holder;
}

WorkSOs productColumnsOf(const QorObject& planogram, bool (*isWanted)(SO& column))
{
    SortedByKey columns;
    for (SO& instance : planogram.getSOs()) {
        QorObject* const object = instance.getObject();
        if (object && isColumn(*object) && (!isWanted || isWanted(instance)) && productInside(*object))
            columns.add(instance, instance.getAbsolutePosition().y);
    }
    return columns.take();
}

Box3 computeBayBox(const SO& bay, const Mat4& toFrame)
{
    Box3 box;
    const auto add = [&](const SO& part) {
        box.merge(part.getObject()->getBox().transformed(part.getMatrix() * toFrame));
    };
    if (bay.getObject())
        add(bay);
    for (const SO* const hooked : bay.getHookedInstances())
        if (const QorObject* const object = hooked->getObject();
            object && (isShelf(*object) || roleOf(*object) == ElementRole::Side))
            add(*hooked);
    return box;
}

Box3 hookedItemsBox(const SO& parent, const Mat4& toFrame)
{
    Box3 box;
    for (const SO* const hooked : parent.getHookedInstances())
        if (const QorObject* const object = hooked->getObject())
            box.merge(object->getBox().transformed(hooked->getMatrix() * toFrame));
    return box;
}

} // namespace qorin
