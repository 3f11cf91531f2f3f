#include "plano/generator.h"

#include "core/numbers.h"
#include "core/property_map.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/plano_materials.h"
#include "plano/planogram_change.h"
#include "plano/shelf_geometry.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

struct ShelfDesign {
    ElementKind kind = ElementKind::Shelf;
    Vect3 size; // depth, length, thickness
    float frontMargin = 0, distanceFromBack = 0, lateralOffset = 0;
    std::optional<int> maxFacings = {};
};

ParentHookReference& addHook(QorObject& object, int hookClass, const Vect3& position, bool isExclusive)
{
    return object.addParentHook(hookClass, position, {}, isExclusive);
}

void addChildHook(QorObject& object, int hookClass, const Vect3& position)
{
    object.addChildHook(hookClass, position, {}, false, false);
}

// The hooks are at most 100 apart, and three at least.
void addProductHooks(QorObject& shelf, const Box3& box, float frontMargin)
{
    const float length = box.size().y;
    if (length <= 0)
        return;
    const float step = std::min(length / 3, 100.0f);
    const float first = box.min.y + step / 2, last = box.max.y - step / 2;
    const int count = std::max(3, static_cast<int>(std::ceil((last - first) / step)) + 1);
    for (int i = 0; i < count; ++i) {
        const float part = static_cast<float>(i) / static_cast<float>(count - 1);
        addHook(shelf, plano_hook::Product,
                {box.max.x - frontMargin, first + part * (last - first), box.max.z}, false);
    }
}

QorObject& makeShelf(QorUniverse& universe, const ShelfDesign& design)
{
    const bool isBase = design.kind == ElementKind::Base;
    QorObject& shelf = buildBoxObject(universe, design.size, isBase ? "baseshelf" : "stdshelf");
    Str properties = typeProperty(design.kind);
    if (design.maxFacings && *design.maxFacings >= 0)
        properties += ",MaxFacings=" + intToText(*design.maxFacings);
    shelf.setUserData(properties);

    const Box3 box = shelf.getBox();
    const Vect3 middle = box.center();
    const float quarter = box.size().y / 4, top = box.max.z;
    addChildHook(shelf, plano_hook::Shelf,
                 {box.min.x - design.distanceFromBack, middle.y - design.lateralOffset, box.min.z});
    addProductHooks(shelf, box, design.frontMargin);
    addHook(shelf, plano_hook::ShelfEnd, {box.max.x, box.min.y + quarter, top}, true);
    addHook(shelf, plano_hook::ShelfStrip, {box.max.x, middle.y, top}, true);
    addHook(shelf, plano_hook::ShelfEnd, {box.max.x, box.max.y - quarter, top}, true);
    addHook(shelf, plano_hook::ShelfFront, {box.max.x, middle.y, top}, false);
    addHook(shelf, plano_hook::ShelfBack, {box.min.x, middle.y, top}, false);
    addHook(shelf, plano_hook::Display, {middle.x, middle.y, top}, false);
    if (isBase)
        addHook(shelf, plano_hook::BaseTop, {box.max.x, middle.y, top}, true);
    for (const float end : {box.min.y, box.max.y}) {
        HotSegment& segment = shelf.newHotSegment();
        segment.setStart({box.min.x, end, top});
        segment.setEnd({box.max.x, end, top});
    }
    return shelf;
}

bool hangByHook(SO& parent, SO& child, int hookClass)
{
    ParentHookReference* const parentHook = parent.getObject()->findParentHook(hookClass);
    ChildHookReference* const childHook = child.getObject()->findChildHook(hookClass);
    return parentHook && childHook && child.attachTo(parent, *parentHook, *childHook);
}

// One bay while it is built.
class BayBuilder {
public:
    BayBuilder(QorObject& planogram, const BayDesign& design)
        : planogram_(planogram),
          universe_(*planogram.getUniverse()),
          design_(design),
          height_(heightOfBack()),
          structure_(makePlanoMaterial(universe_, design.bayCol, false)),
          back_(addBack())
    {
    }

    void addBase()
    {
        QorObject& base =
            makeShelf(universe_, {.kind = ElementKind::Base,
                                  .size = {design_.baseDepth, design_.bayWidth, design_.baseHeight},
                                  .frontMargin = design_.productsFrontMargin});
        hang(base, structure_, plano_hook::Shelf);
    }

    void addShelves()
    {
        QorMaterial& material = makePlanoMaterial(universe_, design_.shelvesCol, design_.transparentShelves);
        for (int i = 0; i < design_.countShelvesAboveBase(); ++i) {
            const BayDesign::Shelf place = placeOfShelf(i);
            ShelfDesign shelf{.size = {place.depth, place.length, design_.shelfHeight},
                              .frontMargin = design_.productsFrontMargin,
                              .distanceFromBack = place.backMargin};
            QorObject& object = makeShelf(universe_, shelf);
            object.setFlag(QorObject::Hidden, design_.hideShelves);
            hang(object, material, plano_hook::Shelf).setPosition({0, 0, place.top - design_.shelfHeight});
        }
    }

    void addSides()
    {
        const Vect3 size{design_.base ? design_.baseDepth : design_.bayDepth, design_.lateralSidesThickness,
                         height_};
        for (const bool isLeft : {true, false}) {
            const int hook = isLeft ? plano_hook::LeftSide : plano_hook::RightSide;
            const Box3& back = back_.getObject()->getBox();
            addHook(*back_.getObject(), hook,
                    {back.max.x, (isLeft ? -0.5f : 0.5f) * design_.bayWidth, back.min.z}, true);
            QorObject& side = buildBoxObject(universe_, size, "side");
            side.setUserData(typeProperty(ElementKind::Side));
            const Box3& box = side.getBox();
            addChildHook(side, hook, {box.min.x, isLeft ? box.max.y : box.min.y, box.min.z});
            hang(side, structure_, hook);
        }
    }

    void addShowcase()
    {
        constexpr float Gap = 0.01f; // to the faces of the base
        QorObject& showcase = buildBoxObject(universe_,
                                             {design_.baseDepth + Gap + design_.showcaseFrontMargin,
                                              design_.bayWidth + Gap, design_.showcaseHeight + Gap},
                                             "showcase");
        showcase.setUserData(typeProperty(ElementKind::Showcase));
        showcase.setFlag(QorObject::LookedThrough, true);
        const Box3& box = showcase.getBox();
        addChildHook(showcase, plano_hook::Shelf,
                     {box.min.x + Gap, box.center().y, box.min.z - design_.baseHeight});
        hang(showcase, makeShowcaseMaterial(universe_), plano_hook::Shelf);
    }

    void addModel(QorObject& model)
    {
        QorObject& holder = universe_.objects.add({});
        holder.createSO(&model);
        const Box3& box = model.getBox();
        addChildHook(holder, plano_hook::Shelf, {box.min.x, box.center().y, box.min.z});
        hangByHook(back_, *planogram_.createSO(&holder), plano_hook::Shelf);
    }

private:
    float heightOfBack() const
    {
        BayDesign open = design_;
        open.showcase = false;
        float height = open.totalHeight();
        if (!design_.shelves.empty())
            height = std::max(height, design_.shelves.back().top + design_.topHeight);
        return height;
    }

    SO& addBack()
    {
        const float width = design_.bayWidth + 2 * design_.bayBackHorizMargins;
        QorObject& back = buildBoxObject(universe_, {design_.bayBackDepth, width, height_}, "bayback");
        back.setUserData(typeProperty(ElementKind::Bay) + ",name=" + toPropertyValue(design_.bayName) +
                         ",MinShelfZ=" + formatFixed(0, 3) +
                         ",MaxShelfZ=" + formatFixed(height_ - design_.shelfHeight, 3) +
                         ",PegsDepth=" + formatFixed(design_.pegsDepth, 3));
        addBackHooks(back);
        back.setFlag(QorObject::Hidden, !design_.backPanel);

        const Box3& others = planogram_.getBox();
        const float end = others.size().y > 0.001f ? others.max.y : 0;
        SO& instance = *planogram_.createSO(&back);
        instance.setPosition({0, end + design_.totalWidth() / 2, height_ / 2});
        instance.setMaterial(&structure_);
        return instance;
    }

    void addBackHooks(QorObject& back) const
    {
        constexpr float PegDistance = 20, LowestPeg = 100; // the latter above the base
        const Box3& box = back.getBox();
        const float middle = box.center().y;
        addHook(back, plano_hook::Shelf, {box.max.x, middle, box.min.z}, false);
        addHook(back, plano_hook::BayHeader, {box.max.x, middle, box.max.z}, true);
        const float lowest = LowestPeg + (design_.base ? design_.baseHeight : 0);
        for (float height = height_; height >= lowest; height -= PegDistance)
            addHook(back, plano_hook::Peg, {box.max.x, middle, box.min.z + height}, false);
    }

    BayDesign::Shelf placeOfShelf(int number) const
    {
        if (!design_.shelves.empty())
            return design_.shelves[static_cast<std::size_t>(number)];
        float bottom = static_cast<float>(number) * (design_.shelfHeight + design_.deltaShelfHeight);
        if (design_.base)
            bottom += design_.deltaShelfHeight + design_.baseHeight;
        return {bottom + design_.shelfHeight, design_.bayDepth, design_.bayWidth, 0};
    }

    SO& hang(QorObject& part, QorMaterial& material, int hookClass)
    {
        SO& instance = *planogram_.createSO(&part);
        instance.setMaterial(&material);
        hangByHook(back_, instance, hookClass);
        return instance;
    }

    QorObject& planogram_;
    QorUniverse& universe_;
    const BayDesign& design_;
    const float height_;
    QorMaterial& structure_;
    SO& back_;
};

ShelfDesign designWith(const ShelfChange& change, const SO& shelf)
{
    const Vect3 size = shelf.getObject()->getBox().size();
    return {.kind = kindOf(*shelf.getObject()),
            .size = {change.depth.value_or(size.x), change.width.value_or(size.y),
                     change.thickness.value_or(size.z)},
            .frontMargin = change.frontMargin.value_or(frontOffset(shelf)),
            .distanceFromBack = change.distanceFromBack.value_or(mountBackOffset(shelf)),
            .lateralOffset = change.lateralOffset.value_or(mountSideOffset(shelf)),
            .maxFacings = change.maxFacings ? change.maxFacings : maxFacings(shelf)};
}

// Of the same shelf. Lengths that a program has been told come back rounded.
bool isAlike(const ShelfDesign& a, const ShelfDesign& b)
{
    constexpr float Tolerance = 0.001f;
    return vectorsNear(a.size, b.size, Tolerance) &&
           vectorsNear({a.frontMargin, a.distanceFromBack, a.lateralOffset},
                       {b.frontMargin, b.distanceFromBack, b.lateralOffset}, Tolerance) &&
           a.maxFacings.value_or(-1) == b.maxFacings.value_or(-1);
}

} // namespace

float BayDesign::totalWidth() const
{
    float width = bayWidth;
    if (backPanel)
        width = std::max(width, bayWidth + 2 * bayBackHorizMargins);
    if (lateralSides)
        width = std::max(width, bayWidth + 2 * lateralSidesThickness);
    return width;
}

float BayDesign::totalHeight() const
{
    const auto count = static_cast<float>(countShelvesAboveBase());
    float height = base ? baseHeight : 0;
    if (count > 0)
        height += count * shelfHeight + (base ? count : count - 1) * deltaShelfHeight;
    if (backPanel)
        height += topHeight;
    return showcase ? std::max(height, baseHeight + showcaseHeight) : height;
}

void makeBay(QorObject& planogram, const BayDesign& design, QorObject* model)
{
    BayBuilder bay(planogram, design);
    if (design.base)
        bay.addBase();
    bay.addShelves();
    if (design.lateralSides)
        bay.addSides();
    if (design.showcase && design.base)
        bay.addShowcase();
    if (model)
        bay.addModel(*model);
}

bool rebuildShelf(SO& shelf, const ShelfChange& change)
{
    SO* const bay = shelf.getHookParent();
    QorObject* const old = shelf.getObject();
    if (!bay || !old)
        return false;
    if (isAlike(designWith(change, shelf), designWith({}, shelf)) &&
        change.position.value_or(shelf.getPosition()) == shelf.getPosition())
        return true;
    PlanogramChange room(shelf);
    const Vect3 position = change.position.value_or(shelf.getPosition()),
                orientation = shelf.getOrientation();
    QorObject& anew = makeShelf(*shelf.getUniverse(), designWith(change, shelf));
    anew.setFlag(QorObject::Hidden, old->hasFlag(QorObject::Hidden));
    {
        const SO::Thaw thaw(shelf);
        shelf.setObject(&anew); // which lets go of the bay and of all items
        hangByHook(*bay, shelf, plano_hook::Shelf);
        shelf.setPosition(position);
        shelf.setOrientation(orientation); // within the bay, which may be turned itself
    }
    return room.settle();
}

} // namespace qorin
