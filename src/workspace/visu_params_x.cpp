#include "workspace/visu_params_x.h"

#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

void VisuParamsX::setObject(QorObject* object)
{
    object_ = object;
    currentSO_ = nullptr;
    currentParentHook = object ? object->getParentHooks().getFirst() : nullptr;
    currentChildHook = object ? object->getChildHooks().getFirst() : nullptr;
    currentHotSpot = object ? object->getHotSpots().getFirst() : nullptr;
    currentHotSegment = object ? object->getHotSegments().getFirst() : nullptr;
}

void VisuParamsX::goOnIn(QorUniverse& universe)
{
    QorUniverse* const home = object_ ? object_->getUniverse() : nullptr;
    if (home != &universe && std::ranges::count(universe.withAllInside(), home))
        return; // the models inside are the same ones at any time
    auto* const counterpart =
        object_ ? static_cast<QorObject*>(universe.objects.findCounterpart(*object_)) : nullptr;
    if (!counterpart) {
        setObject(universe.firstTopObject());
    } else {
        const auto replace = [&](auto& current, auto points) {
            const std::size_t place = current ? (object_->*points)().position(*current) : 0;
            current = (counterpart->*points)().nodeAt(place);
        };
        replace(currentParentHook, &QorObject::getParentHooks);
        replace(currentChildHook, &QorObject::getChildHooks);
        replace(currentHotSpot, &QorObject::getHotSpots);
        replace(currentHotSegment, &QorObject::getHotSegments);
        object_ = counterpart;
    }
    SO* const instance = universe.getCurrentSO();
    currentSO_ = instance && &instance->getHolder() == object_ ? instance : nullptr;
}

void VisuParamsX::setCurrentSO(SO* instance, Selection selection)
{
    if (!object_)
        return;
    if (selection == ClearSelection)
        for (SO& other : object_->getSOs())
            other.setSelected(false);
    currentSO_ = instance;
}

std::vector<SO*> VisuParamsX::getChosenSOs() const
{
    std::vector<SO*> chosen;
    if (object_)
        for (SO& instance : object_->getSOs())
            if (instance.isSelected() || &instance == currentSO_)
                chosen.push_back(&instance);
    return chosen;
}

} // namespace qorin
