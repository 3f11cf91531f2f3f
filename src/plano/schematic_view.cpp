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
          fontKey_(style.fontName + ':' + intToText(roundHalfUp(1000 * style.fontSize)))
    {
    }

    void updateIn(QorUniverse& universe) const
    {
        std::vector<QorObject*> products; // boxes are added to the objects meanwhile
        for (QorObject& object : universe.objects)
            if (hasType(object, "product"))
                products.push_back(&object);
        for (QorObject* const product : products)
            update(*product);
    }

private:
    void update(QorObject& product) const
    {
        const bool isBox = showsBoxes_ || getNumber(product, "parashape") == 1;
        if (isBox && !hasBox(product))
            makeBox(product);
        for (const SO& instance : product.getSOs())
            if (instance.getObject())
                instance.getObject()->setFlag(QorObject::Hidden, isSchematic(instance) != isBox);
    }

    bool hasBox(const QorObject& product) const
    {
        const List<SO>& parts = product.getSOs();
        return std::any_of(parts.begin(), parts.end(), [&](const SO& part) {
            return isSchematic(part) && part.getObject()->getProperties().has("font", fontKey_) &&
                   hasText(*part.getObject());
        });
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
        box.setUserData("view=schematic,font=" + toPropertyValue(fontKey_));
        product.createSO(&box)->setPosition(place.center());
    }

    const SchematicStyle& style_;
    const bool showsBoxes_;
    const Str fontKey_; // of the boxes that need not be made again
};

SchematicBox bayLabelOf(const SO& bay, int number, const SchematicStyle& style)
{
    return labelFor(bay.getObject()->getBox().height(), getBayName(bay, number), style.fontName,
                    2 * style.fontSize);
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

void SchematicView::update(QorObject& planogram, const SchematicStyle& style, bool anew)
{
    const bool hasNewFont = style.fontName != fontName_ || style.fontSize != fontSize_;
    fontName_ = style.fontName;
    fontSize_ = style.fontSize;

    const WorkSOs bays = baysOf(planogram);
    updateBayLabels(planogram, bays, style);
    const LabelStyle labels{style.isOn && style.products == SchematicStyle::Labelled, style.fontName,
                            style.fontSize, anew || hasNewFont};
    for (const SO* const bay : bays)
        updateBay(*bay, labels);

    const ProductViews products(style);
    for (QorUniverse* const universe : planogram.getUniverse()->withAllInside())
        products.updateIn(*universe);
}

void SchematicView::updateBayLabels(QorObject& planogram, const std::vector<SO*>& bays,
                                    const SchematicStyle& style)
{
    std::vector<BayLabel> before = std::exchange(bayLabels_, {});
    if (style.isOn && style.bays == SchematicStyle::Named) {
        int number = 0;
        for (const SO* const bay : bays) {
            const SchematicBox look = bayLabelOf(*bay, ++number, style);
            SO& plate = takeBayLabel(planogram, look, before);
            // Above the bay, where no products hide it, and at its front, since some may be higher.
            const Box3 box = computeBayBox(*bay, inverse(bay->getMatrix()));
            plate.setPosition(Vect3{box.max.x, 0, box.max.z + look.size.z / 2} * bay->getMatrix());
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
        plate.setUserData("type=label");
        bayLabels_.push_back({look, NodeWatch<SO>(planogram.createSO(&plate))});
    }
    return *bayLabels_.back().plate;
}

} // namespace qorin
