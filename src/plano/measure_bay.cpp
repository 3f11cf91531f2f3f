#include "plano/measure_bay.h"

#include "plano/elements.h"
#include "plano/plano_prefs.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"

#include <algorithm>

namespace qorin {

namespace {

using V = PlanoValues;
constexpr float Centimetres = 0.1f;

Vect3 sizeOf(const SO& part) { return part.getObject()->getBox().size() * Centimetres; }

const QorColor* colorOf(const SO& part)
{
    return part.getMaterial() ? part.getMaterial()->getColor(QorMaterial::Diffuse) : nullptr;
}

} // namespace

bool prefsFromBay(const SO& bay, PlanoPrefs& prefs)
{
    const QorObject* const back = bay.getObject();
    if (!back || !isBay(*back))
        return false;
    const Vect3 backSize = sizeOf(bay);
    prefs.set(&V::backPanel, !back->hasFlag(QorObject::Hidden));
    prefs.set(&V::bayBackDepth, backSize.x);
    prefs.set(&V::pegsDepth, getPegsDepth(bay) * Centimetres);
    prefs.set(&V::bayName, back->getUserDataValue("name"));
    if (const QorColor* const color = colorOf(bay))
        prefs.set(&V::bayCol, color->getRGB());

    const SO *shelf = nullptr, *base = nullptr; // the lowest of each
    const WorkSOs shelves = shelvesOf(bay);
    for (const SO* const part : shelves)
        (kindOf(*part->getObject()) == ElementKind::Base ? base : shelf) = part;
    const int count = std::max(1, static_cast<int>(shelves.size()));
    prefs.set(&V::nrOfShelves, count);
    prefs.set(&V::base, base != nullptr);
    const Vect3 shelfSize = shelf ? sizeOf(*shelf) : Vect3(), baseSize = base ? sizeOf(*base) : Vect3();
    if (shelf) {
        prefs.set(&V::bayDepth, shelfSize.x);
        prefs.set(&V::shelfHeight, shelfSize.z);
        if (const QorColor* const color = colorOf(*shelf))
            prefs.set(&V::shelvesCol, color->getRGB());
        if (shelf->getMaterial())
            prefs.set(&V::transparentShelves, shelf->getMaterial()->values().transparency > 0.001f);
    }
    if (base) {
        prefs.set(&V::baseDepth, baseSize.x);
        prefs.set(&V::baseHeight, baseSize.z);
    }
    const float width = base ? baseSize.y : shelfSize.y;
    prefs.set(&V::bayWidth, width);
    prefs.set(&V::bayBackHorizMargins, (backSize.y - width) / 2);
    if (const SO* const lowest = base ? base : shelf)
        prefs.set(&V::productsFrontMargin, frontOffset(*lowest) * Centimetres);

    float highest = 0;
    for (const SO* const part : shelves)
        highest = std::max(highest, part->getBox().max.z);
    const float top = (bay.getBox().max.z - highest) * Centimetres;
    prefs.set(&V::topHeight, top);
    if (count > 1) {
        const auto shelvesAbove = static_cast<float>(std::max(1, base ? count - 1 : count));
        prefs.set(&V::deltaShelfHeight, (backSize.z - baseSize.z - shelfSize.z * shelvesAbove - top) /
                                            static_cast<float>(count - 1));
    }

    const WorkSOs sides = hookedOfKind(bay, ElementKind::Side),
                  showcases = hookedOfKind(bay, ElementKind::Showcase);
    prefs.set(&V::lateralSides, !sides.empty());
    if (!sides.empty())
        prefs.set(&V::lateralSidesThickness, sizeOf(*sides.front()).y);
    prefs.set(&V::showcase, !showcases.empty());
    if (!showcases.empty()) {
        prefs.set(&V::showcaseHeight, sizeOf(*showcases.front()).z);
        prefs.set(&V::showcaseFrontMargin, sizeOf(*showcases.front()).x - baseSize.x);
    }
    return true;
}

} // namespace qorin
