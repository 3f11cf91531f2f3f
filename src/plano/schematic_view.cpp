#include "plano/schematic_view.h"

#include "core/numbers.h"
#include "core/property_map.h"
#include "core/rounding.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/working_sets.h"
#include "scene/multiverse.h"
#include "scene/preparation.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <utility>

namespace qorin {

namespace {

bool isSchematic(const SO& instance)
{
    return instance.getObject() && instance.getObject()->getProperties().has("view", "schematic");
}

template <class IsWanted>
std::vector<SO*> instancesIn(const QorObject& object, IsWanted isWanted)
{
    std::vector<SO*> found;
    for (SO& instance : object.getSOs())
        if (isWanted(instance))
            found.push_back(&instance);
    return found;
}

// Products as boxes with their names.
class ProductViews {
public:
    explicit ProductViews(const SchematicStyle& style)
        : style_(style),
          showsBoxes_(style.isOn && style.products == SchematicStyle::Boxes),
          properties_("view=schematic,font=" +
                      toPropertyValue(style.fontName + ':' + intToText(roundHalfUp(1000 * style.fontSize))))
    {
    }

    void updateIn(QorUniverse& universe) const
    {
        std::vector<QorObject*> products; // boxes are added to the objects meanwhile
        for (QorObject& object : universe.objects)
            if (kindOf(object) == ElementKind::Product)
                products.push_back(&object);
        for (QorObject* const product : products)
            update(*product);
    }

    void update(QorObject& product) const
    {
        if (isUnread(product)) // nobody knows its size
            return;
        const bool isBox = showsBoxes_ || comesAsBox(product);
        if (isBox && !updateBox(product))
            makeBox(product);
        for (const SO& instance : product.getSOs())
            if (instance.getObject())
                instance.getObject()->setFlag(QorObject::Hidden, isSchematic(instance) != isBox);
    }

private:
    // False where there is none, or one that has another colour than the product, or was scaled or turned
    // with it.
    bool updateBox(const QorObject& product) const
    {
        for (const SO& part : product.getSOs()) {
            QorPicture* const picture = isSchematic(part) ? findText(*part.getObject()) : nullptr;
            if (!picture)
                continue;
            PictureText text = *picture->getText();
            const Vect3 size = part.getBox().size(), written{size.x, text.width, text.height};
            constexpr float Rounding = 0.001f;
            if (text.paper != getProductColor(product) ||
                !vectorsNear(size, written, Rounding * (size.y + size.z)))
                return false;
            text.words = product.getUserDataValue("name");
            text.fontName = style_.fontName;
            text.fontSize = style_.fontSize;
            picture->setText(text);
            part.getObject()->setUserData(properties_);
            return true;
        }
        return false;
    }

    void makeBox(QorObject& product) const
    {
        removeSchematicViews(product);
        if (product.getShape())
            moveMeshIntoPart(product);
        constexpr Vect3 Thinnest{0.01f, 0.01f, 0.01f}; // a model may be flat, or not there yet
        const Box3 place = product.getBox();
        QorObject& box =
            makeSchematicBox(*product.getUniverse(), {.size = largerOfEach(place.size(), Thinnest),
                                                      .text = product.getUserDataValue("name"),
                                                      .fontName = style_.fontName,
                                                      .fontSize = style_.fontSize,
                                                      .color = getProductColor(product).toFloats()});
        box.setUserData(properties_);
        product.createSO(&box)->setPosition(place.center());
    }

    const SchematicStyle& style_;
    const bool showsBoxes_;
    const Str properties_; // of the boxes
};

SchematicBox bayLabelOf(const SO& bay, int number, const SchematicStyle& style)
{
    return labelFor(bay.getObject()->getBox().size().y, getBayName(bay, number), style.fontName,
                    2 * style.fontSize);
}

bool mayReachOverBay(const QorObject& object)
{
    return isPlanoItem(object) || roleOf(object) == ElementRole::Cover;
}

// At the front of the bay, and above all that stands there: neither hides the other.
Vect3 placeAbove(const SO& bay, const SchematicBox& plate)
{
    constexpr float Highest = 1e6f;
    const Mat4 toBay = inverse(bay.getMatrix());
    const Box3 box = computeBayBox(bay, toBay);
    const Box3 above{{box.min.x, -plate.size.y / 2, box.max.z}, {box.max.x, plate.size.y / 2, Highest}};
    float top = box.max.z;
    bay.getHolder().visitInstanceGroups([&](const Box3& around, std::span<const PlacedInstance> group) {
        if (!around.transformed(toBay).overlaps(above, 0))
            return;
        for (const PlacedInstance& placed : group) {
            const Box3 own = placed.object->getBox().transformed(placed.matrix * toBay);
            if (own.max.z > top && own.overlaps(above, 0) && mayReachOverBay(*placed.object))
                top = own.max.z;
        }
    });
    return Vect3{box.max.x, 0, top + plate.size.z / 2} * bay.getMatrix();
}

// Labels of bays are kept apart from the planogram's own objects.
QorUniverse& findLabelsUniverse(QorUniverse& universe)
{
    constexpr int LabelsNumber = 1000;
    if (const QorUniRef* const labels = universe.multiverse.findByValue(LabelsNumber))
        return *labels->universe;
    return *universe.multiverse.add(std::make_shared<QorUniverse>(), {}, LabelsNumber).universe;
}

} // namespace

void removeSchematicViews(QorObject& product)
{
    for (SO* const instance : instancesIn(product, isSchematic))
        removeSchematicBox(*instance);
}

// Some instances of a planogram with those that they hang on, and the bays among these.
class SchematicView::Affected {
public:
    // By a change of these instances and objects.
    Affected(const QorObject& planogram, const WorkSOs& instances, const std::vector<QorObject*>& objects)
        : planogram_(planogram)
    {
        for (SO* const instance : instances) {
            for (SO* const item : withHookedItems(*instance)) { // another shelf has another depth
                add(*item);
                if (item->getObject())
                    addColumn(*item->getObject());
            }
        }
        for (const QorObject* const object : objects)
            addColumn(*object);
        std::stable_sort(bays_.begin(), bays_.end(), [](const SO* a, const SO* b) {
            return a->getAbsolutePosition().y < b->getAbsolutePosition().y;
        });
    }

    void update(const LabelStyle& labels) const
    {
        for (const SO* const bay : bays_)
            updateBay(*bay, labels, &items_);
    }

private:
    // It may stand in several places, and has to fit into all of them.
    void addColumn(const QorObject& object)
    {
        if (isColumn(object))
            for (SO* const item : object.getSOsShowingThis())
                if (&item->getHolder() == &planogram_)
                    add(*item);
    }

    void add(SO& item)
    {
        for (SO* part = &item; part && items_.insert(part).second; part = part->getHookParent())
            if (part->getObject() && isBay(*part->getObject()))
                bays_.push_back(part);
    }

    const QorObject& planogram_;
    std::unordered_set<const SO*> items_;
    WorkSOs bays_;
};

void SchematicView::update(QorObject& planogram, const SchematicStyle& style)
{
    QorUniverse& universe = *planogram.getUniverse();
    const bool isKnown = planogram_ == &planogram && style_ == style;
    planogram_ = nullptr; // should something go wrong half way, all is done the next time
    style_ = style;

    // What changes from here on is looked at the next time: the box of a product may be larger than itself.
    WorkSOs instances = planogram.takeChangedInstances();
    std::vector<QorObject*> products = QorObject::takeChanged(universe);
    if (!isKnown) {
        instances.clear();
        products.clear();
    }
    const Affected affected(planogram, instances, products);
    std::erase_if(products, [](const QorObject* object) { return kindOf(*object) != ElementKind::Product; });
    std::sort(products.begin(), products.end(),
              [](const QorObject* a, const QorObject* b) { return a->getListOrder() < b->getListOrder(); });

    const LabelStyle labels{style.isOn && style.products == SchematicStyle::Labelled, style.fontName,
                            style.fontSize};
    const ProductViews views(style);
    if (isKnown) {
        affected.update(labels);
        for (QorObject* const product : products)
            views.update(*product);
    } else {
        for (const SO* const bay : baysOf(planogram))
            updateBay(*bay, labels);
        views.updateIn(universe);
        models_.clear();
    }
    for (QorUniverse* const model : universe.withAllInside()) {
        if (model == &universe || models_[model] == model->getChangeId())
            continue;
        views.updateIn(*model);
        models_[model] = model->getChangeId();
    }
    // The products have their heights now.
    if (!isKnown || isBayLabelOutdated(instances))
        updateBayLabels(planogram);
    planogram_ = &planogram;
}

bool SchematicView::showsBayNames() const { return style_.isOn && style_.bays == SchematicStyle::Named; }

bool SchematicView::isBayLabelOutdated(const WorkSOs& changed) const
{
    return std::any_of(bayLabels_.begin(), bayLabels_.end(),
                       [](const BayLabel& label) {
                           return !label.plate || !label.bay ||
                                  label.plate->getPosition() != placeAbove(*label.bay, label.look);
                       }) ||
           std::any_of(changed.begin(), changed.end(), [&](const SO* instance) {
               const QorObject* const object = instance->getObject();
               return object && (isLabel(*object) || (showsBayNames() && isBay(*object)));
           });
}

void SchematicView::updateBayLabels(QorObject& planogram)
{
    std::vector<BayLabel> before = std::exchange(bayLabels_, {});
    if (showsBayNames()) {
        int number = 0;
        for (SO* const bay : baysOf(planogram)) {
            const SchematicBox look = bayLabelOf(*bay, ++number, style_);
            SO& plate = takeBayLabel(planogram, look, before);
            bayLabels_.back().bay = bay;
            plate.setPosition(placeAbove(*bay, look));
            plate.setOrientation(bay->getAbsoluteOrientation());
        }
    }
    // The others, and those that came with a file or out of the undo history.
    for (SO* const label : instancesIn(planogram, [&](const SO& instance) {
             return instance.getObject() && isLabel(*instance.getObject()) &&
                    std::none_of(bayLabels_.begin(), bayLabels_.end(),
                                 [&](const BayLabel& kept) { return kept.plate.get() == &instance; });
         }))
        removeSchematicBox(*label);
}

SO& SchematicView::takeBayLabel(QorObject& planogram, const SchematicBox& look, std::vector<BayLabel>& before)
{
    const auto same = std::find_if(before.begin(), before.end(), [&](const BayLabel& label) {
        return label.plate && &label.plate->getHolder() == &planogram && label.look == look;
    });
    if (same != before.end()) {
        bayLabels_.push_back(*same);
        before.erase(same);
    } else {
        QorObject& plate = makeSchematicBox(findLabelsUniverse(*planogram.getUniverse()), look);
        plate.setUserData(typeProperty(ElementKind::Label));
        bayLabels_.push_back({look, NodeWatch<SO>(planogram.createSO(&plate))});
    }
    return *bayLabels_.back().plate;
}

} // namespace qorin
