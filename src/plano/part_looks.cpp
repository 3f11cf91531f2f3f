#include "plano/part_looks.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/schematic_view.h"

#include <algorithm>

namespace qorin {

namespace {

QorObject* firstInside(const QorObject& column)
{
    const SO* const first = column.getSOs().getFirst();
    return first ? first->getObject() : nullptr;
}

} // namespace

// The instances in a column are made anew whenever it is filled.
PartLooks::Look::Look(QorObject& part)
    : object(&part),
      properties(part.getUserData()),
      mount(getMount(part)),
      isStackable(part.findParentHook(plano_hook::Stacked))
{
    if (isColumn(part))
        product = firstInside(part);
    else
        for (SO& inside : part.getSOs())
            scales.emplace_back(&inside, inside.getScales());
}

void PartLooks::Look::putBack() const
{
    const bool hasSize = std::ranges::all_of(scales, [](const auto& inside) {
        return !inside.first || inside.first->getScales() == inside.second;
    });
    if (!hasSize || object->getUserData() != properties)
        removeSchematicViews(*object); // which show both
    for (const auto& [inside, size] : scales)
        if (inside)
            inside->setScales(size);
    object->setUserData(properties);
    if (getMount(*object) != mount) {
        setProductColumnMount(*object, mount);
        if (isStackable)
            addStackHooks(*object);
    }
    if (product)
        putProductBack();
}

void PartLooks::Look::putProductBack() const
{
    QorObject* const other = firstInside(*object);
    if (other == product)
        return;
    for (SO& inside : object->getSOs())
        if (inside.getObject() == other)
            inside.setObject(product);
    if (other) {
        removeSchematicViews(*other);
        deleteLeftover(*other, object->getUniverse());
    }
}

void PartLooks::note(const std::vector<SO*>& parts)
{
    for (SO* const part : parts) {
        QorObject* const object = part->getObject();
        if (!object)
            continue;
        shown_.emplace_back(part, object);
        noteObject(*object);
        if (QorObject* const product = productInside(*object))
            noteObject(*product);
    }
}

void PartLooks::noteObject(QorObject& object)
{
    if (known_.insert(&object).second)
        looks_.emplace_back(object);
}

void PartLooks::putBack() const
{
    for (const auto& [part, object] : shown_) {
        QorObject* const other = part && object ? part->getObject() : nullptr;
        if (!other || other == object)
            continue;
        part->setObject(object);
        deleteLeftover(*other, part->getUniverse());
    }
    for (const Look& look : looks_)
        if (look.object)
            look.putBack();
    for (const Look& look : looks_) // now that the products have their sizes
        if (look.object && look.product) {
            fillColumn(*look.object);
            placeColumnHooks(*look.object);
        }
}

void PartLooks::keepChange() const
{
    for (const auto& [part, object] : shown_)
        if (part && object && part->getObject() != object)
            deleteLeftover(*object, part->getUniverse());
}

} // namespace qorin
