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

bool isSchematic(const QorObject& object) { return object.getProperties().has("view", "schematic"); }
bool isSchematic(const SO& instance) { return instance.getObject() && isSchematic(*instance.getObject()); }

template <class IsWanted>
std::vector<SO*> instancesIn(const QorObject& object, IsWanted isWanted)
{
    std::vector<SO*> found;
    for (SO& instance : object.getSOs())
        if (isWanted(instance))
            found.push_back(&instance);
    return found;
}

std::vector<SO*> boxesOf(const QorObject& product)
{
    return instancesIn(product, [](const SO& part) { return isSchematic(part); });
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
        const std::vector<SO*> boxes = boxesOf(product);
        if (boxes.size() != 1 || !fits(*boxes.front(), product)) {
            removeSchematicViews(product); // hidden ones take room, too
            if (isBox)
                makeBox(product);
        } else if (isBox) {
            write(*boxes.front()->getObject(), product);
        }
        for (const SO& instance : product.getSOs())
            if (instance.getObject())
                instance.getObject()->setFlag(QorObject::Hidden, isSchematic(instance) != isBox);
    }

private:
    // The parts of its model are hidden behind the box, and may change there.
    static Box3 boxOfModel(const QorObject& product)
    {
        Box3 model;
        for (const SO& part : product.getSOs())
            if (!isSchematic(part))
                model.merge(part.getBox());
        return model;
    }

    static Vect3 sizeFor(const Box3& model)
    {
        constexpr Vect3 Thinnest{0.01f, 0.01f, 0.01f}; // it may be flat, or not there yet
        return largerOfEach(model.size(), Thinnest);
    }

    // Not one that has another colour than the product, was made for another size of its model, was scaled or
    // turned with it, or is also that of a copy, which may have another name.
    static bool fits(const SO& box, const QorObject& product)
    {
        const QorPicture* const picture = findText(*box.getObject());
        if (!picture || picture->getText()->paper != getProductColor(product) ||
            box.getObject()->getSOsShowingThis().size() > 1)
            return false;
        const Box3 own = box.getBox(), model = boxOfModel(product);
        const Vect3 size = own.size(), written{size.x, picture->getText()->width, picture->getText()->height};
        const float rounding = 0.0001f * (size.y + size.z);
        return vectorsNear(size, written, rounding) &&
               (!model.valid() || (vectorsNear(own.center(), model.center(), rounding) &&
                                   vectorsNear(size, sizeFor(model), rounding)));
    }

    void write(QorObject& box, const QorObject& product) const
    {
        QorPicture& picture = *findText(box);
        PictureText text = *picture.getText();
        text.words = product.getUserDataValue("name");
        text.fontName = style_.fontName;
        text.fontSize = style_.fontSize;
        picture.setText(text);
        box.setUserData(properties_);
    }

    void makeBox(QorObject& product) const
    {
        if (product.getShape())
            moveMeshIntoPart(product);
        const Box3 place = product.getBox();
        QorObject& box =
            makeSchematicBox(*product.getUniverse(), {.size = sizeFor(place),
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

// Those that have changed, or whose boxes have, in their order.
std::vector<QorObject*> productsAmong(const std::vector<QorObject*>& changed)
{
    std::vector<QorObject*> products = changed;
    for (const QorObject* const object : changed)
        if (isSchematic(*object))
            for (const SO* const box : object->getSOsShowingThis())
                products.push_back(&box->getHolder());
    std::erase_if(products, [](const QorObject* object) { return kindOf(*object) != ElementKind::Product; });
    std::ranges::sort(products, {}, &QorObject::getListOrder);
    products.erase(std::unique(products.begin(), products.end()), products.end());
    return products;
}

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
    for (SO* const instance : boxesOf(product))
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

    WorkSOs instances = planogram.takeChangedInstances();
    std::vector<QorObject*> objects = QorObject::takeChanged(universe);
    if (!isKnown) {
        instances.clear();
        objects.clear();
    }
    const Affected affected(planogram, instances, objects);

    const LabelStyle labels{style.isOn && style.products == SchematicStyle::Labelled, style.fontName,
                            style.fontSize};
    const ProductViews views(style);
    if (isKnown) {
        for (QorObject* const product : productsAmong(objects))
            views.update(*product);
    } else {
        views.updateIn(universe);
        models_.clear();
    }
    for (QorUniverse* const model : universe.withAllInside()) {
        if (model == &universe || models_[model] == model->getChangeId())
            continue;
        views.updateIn(*model);
        models_[model] = model->getChangeId();
    }
    // The products have their sizes now.
    if (isKnown)
        affected.update(labels);
    else
        for (const SO* const bay : baysOf(planogram))
            updateBay(*bay, labels);
    if (!isKnown || isBayLabelOutdated(instances))
        updateBayLabels(planogram);
    planogram_ = &planogram;
    if (!isKnown)
        update(planogram, style); // else the next step would have to look at all that has changed here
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
