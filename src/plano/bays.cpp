#include "plano/bays.h"

#include "core/numbers.h"
#include "objects/qor_object.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/schematic_box.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"
#include "scene/multiverse.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

constexpr int MostProductsBehindEachOther = 100;
constexpr float ProductGap = 0.5f;

// A column holds its products, and perhaps a label.
struct ColumnContent {
    explicit ColumnContent(const QorObject& column)
    {
        for (SO& instance : column.getSOs())
            if (instance.getObject())
                (isLabel(*instance.getObject()) ? labels : products).push_back(&instance);
    }
    std::vector<SO*> products, labels;
};

int countFor(const QorObject& column, const QorObject& product, float depth)
{
    const float fitting = std::floor(depth / (product.getBox().width() + ProductGap));
    const int most = static_cast<int>(Range{1, MostProductsBehindEachOther}.clamp(fitting));
    const int wanted = getNumber(column, "prodCount");
    return wanted > 0 ? std::min(wanted, most) : most;
}

void addColumnLabel(QorObject& column, QorObject& product, const LabelStyle& style)
{
    const Str label = product.getUserDataValue("label");
    const Vect3 size = product.getBox().size();
    QorObject& plate = makeSchematicBox(*product.getUniverse(),
                                        {.size = {0.01f, std::max(1.0f, size.y - 10), 1.5f * style.fontSize},
                                         .text = label.empty() ? product.getUserDataValue("name") : label,
                                         .fontName = style.fontName,
                                         .fontSize = style.fontSize,
                                         .centreText = true});
    plate.setUserData("type=label");
    // On the face of the first product, near its top.
    column.createSO(&plate)->setPosition({0.01f, 0, size.z - 5 - 0.75f * style.fontSize});
}

// False when the column was already as it has to be.
bool updateColumn(QorObject& column, float depth, const LabelStyle& style)
{
    const ColumnContent content(column);
    QorObject* const product = content.products.empty() ? nullptr : content.products.front()->getObject();
    if (!product)
        return false;
    const int count = countFor(column, *product, depth);
    if (content.labels.empty() != style.onColumns && !style.isNew &&
        static_cast<int>(content.products.size()) == count)
        return false;
    for (SO* const label : content.labels)
        removeSchematicBox(*label);
    for (SO* const instance : content.products)
        instance->releaseHookAssociations();
    layOutProducts(column, *product, count);
    if (style.onColumns)
        addColumnLabel(column, *product, style);
    return true;
}

void updateTesterHook(QorObject& stub, float frontMargin)
{
    const Box3& box = stub.getBox();
    if (ChildHookReference* const hook = stub.findChildHook(plano_hook::Product))
        hook->setPosition(
            {box.min.x - std::max(1.0f, frontMargin - 10 - box.width()), box.centre().y, box.min.z});
}

void updateShelfItems(SO& shelf, const LabelStyle& style)
{
    const float frontMargin = frontOffset(shelf);
    const float depth = shelf.getObject()->getBox().width() - frontMargin;
    for (SO* const item : hookedItemsOf(shelf)) {
        QorObject* const object = item->getObject();
        if (!object)
            continue;
        if (hasType(*object, "ProductColumn")) {
            if (updateColumn(*object, depth, style))
                setColumnHotSpots(*object);
        } else if (hasType(*object, "TesterStub")) {
            updateTesterHook(*object, frontMargin);
        } else if (hasType(*object, "ToolStub")) {
            applyWidthFlag(*item);
        }
    }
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

void lineUpBays(QorObject& planogram)
{
    float end = 0;
    for (SO* const bay : baysOf(planogram, Bays::InRow)) {
        bay->setOrientation({});
        const float width = computeBayBox(*bay).height();
        bay->setPosition({0, end + width / 2, bay->getPosition().z});
        end += width;
    }
}

void updateBay(SO& bay, const LabelStyle& style)
{
    for (SO* const shelf : shelvesOf(bay))
        updateShelfItems(*shelf, style);
    for (SO* const tool : toolsOf(bay))
        applyWidthFlag(*tool);
    for (SO* const item : hookedColumnsOf(bay)) {
        QorObject& column = *item->getObject();
        ChildHookReference* const peg = column.findChildHook(plano_hook::Peg);
        if (peg && updateColumn(column, getPegsDepth(bay), style))
            peg->setPosition(pegHookPosition(column));
    }
}

void addBayLabel(QorObject& planogram, const SO& bay, int number, const LabelStyle& style)
{
    const Str name = bay.getObject()->getUserDataValue("name");
    const Vect3 size = bay.getObject()->getBox().size();
    const float fontSize = 2 * style.fontSize;
    QorObject& plate = makeSchematicBox(findLabelsUniverse(*planogram.getUniverse()),
                                        {.size = {0.01f, std::max(1.0f, size.y - 10), 1.5f * fontSize},
                                         .text = name.empty() ? "Bay " + intToText(number) : name,
                                         .fontName = style.fontName,
                                         .fontSize = fontSize,
                                         .centreText = true});
    plate.setUserData("type=label");
    planogram.createSO(&plate)->setPosition(
        bay.getPosition() + Vect3{size.x / 2 + 0.01f, 0, (size.z - 1.5f * fontSize) / 2 - 100});
}

} // namespace qorin
