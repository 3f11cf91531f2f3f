#include "plano/schematic_view.h"

#include "core/numbers.h"
#include "core/rounding.h"
#include "objects/preparation.h"
#include "objects/qor_object.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/schematic_box.h"
#include "plano/working_sets.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

bool isSchematic(const SO& instance)
{
    return instance.getObject() && instance.getObject()->getUserDataValue("view") == "schematic";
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
        return !instancesIn(product, [&](const SO& instance) {
                    return isSchematic(instance) &&
                           instance.getObject()->getUserDataValue("font") == fontKey_;
                }).empty();
    }

    void makeBox(QorObject& product) const
    {
        removeSchematicViews(product);
        if (product.getShape())
            moveMeshIntoPart(product);
        QorObject& box =
            makeSchematicBox(*product.getUniverse(), {.size = product.getBox().size(),
                                                      .text = product.getUserDataValue("name"),
                                                      .fontName = style_.fontName,
                                                      .fontSize = style_.fontSize,
                                                      .color = getProductColor(product).toFloats()});
        Str font = fontKey_;
        replaceChar(font, ',', '`');
        box.setUserData("view=schematic,font=" + font);
        product.createSO(&box);
    }

    const SchematicStyle& style_;
    const bool showsBoxes_;
    const Str fontKey_; // of the boxes that need not be made again
};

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
    for (SO* const label : instancesIn(planogram, [](const SO& instance) {
             return instance.getObject() && isLabel(*instance.getObject());
         }))
        removeSchematicBox(*label);

    const LabelStyle labels{style.isOn && style.products == SchematicStyle::Labelled,
                            style.isOn && style.bays == SchematicStyle::Named, style.fontName, style.fontSize,
                            anew || hasNewFont};
    int number = 0;
    for (SO* const bay : baysOf(planogram)) {
        ++number;
        if (labels.onBays)
            addBayLabel(planogram, *bay, number, labels);
        updateBay(*bay, labels);
    }

    const ProductViews products(style);
    for (QorUniverse* const universe : planogram.getUniverse()->withAllInside())
        products.updateIn(*universe);
}

} // namespace qorin
