#include "plano/elements.h"

#include "core/angles.h"
#include "core/color24.h"
#include "core/numbers.h"
#include "core/property_map.h"
#include "plano/mounting.h"
#include "plano/outlook.h"
#include "plano/tool_catalogue.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

// The box of a column is another one by its last digit when a name has been seen on its product. What an undo
// has brought back stays as it was.
template <class Point>
void place(Point& point, const Vect3& position)
{
    if (!vectorsNear(point.getPosition(), position, SamePlace))
        point.setPosition(position);
}

// Where the first product of a column stands.
Vect3 frontPlace(const QorObject& product)
{
    const Vect3 size = product.getBox().size();
    return {-size.x / 2, 0, size.z / 2};
}

QorObject& addElement(QorUniverse& universe, std::string_view name, const Str& properties)
{
    QorObject& element = universe.objects.add(universe.objects.makeUniqueName(name));
    element.setUserData(properties);
    return element;
}

QorObject& wrap(QorObject& item, QorUniverse& universe, const Str& properties)
{
    QorObject& stub = addElement(universe, "stub", properties);
    stub.createSO(&item);
    return stub;
}

QorObject& wrapProduct(QorObject& product, QorUniverse& universe)
{
    QorObject& column = addElement(universe, "column", typeProperty(ElementKind::Column));
    layOutProducts(column, product, 1);
    const bool isPegged = product.getUserDataValue("target") == "2";
    addMountHook(column, isPegged ? Mount::OnPegs : Mount::OnShelf);
    if (isStackable(product))
        addStackHooks(column);
    if (!isPegged)
        setColumnHotSpots(column);
    return column;
}

QorObject& wrapTester(QorObject& tester, QorUniverse& universe)
{
    QorObject& stub = wrap(tester, universe, typeProperty(ElementKind::TesterStub));
    const Box3& box = tester.getBox();
    const Vect3 center = box.center();
    stub.addChildHook(plano_hook::Product, {box.min.x - 1, center.y, box.min.z}, {}, false, true);
    stub.addChildHook(plano_hook::TesterSpot, {center.x, center.y, box.min.z}, {}, false, false);
    return stub;
}

QorObject& wrapTool(QorObject& tool, QorUniverse& universe, const ToolCatalogue& catalogue)
{
    const std::optional<ToolKind> kind = catalogue.findKind(tool);
    if (!kind)
        return tool;
    QorObject& stub =
        wrap(tool, universe, typeProperty(ElementKind::ToolStub) + (kind->isFixed ? ",flags=1" : ""));
    for (const ToolHook& hook : kind->hooks)
        hook.addTo(stub, tool.getBox());
    return stub;
}

} // namespace

bool hasPropType(const QorObject& object, std::string_view type)
{
    return object.getProperties().has("propType", type);
}

bool isStackable(const QorObject& object) { return object.getProperties().has("stackable", "1"); }

int getNumber(const QorObject& object, std::string_view key)
{
    return textToInt(object.getUserDataValue(key));
}

bool isBay(const QorObject& object) { return roleOf(object) == ElementRole::Bay; }
bool isShelf(const QorObject& object) { return roleOf(object) == ElementRole::Shelf; }
bool isPlanoItem(const QorObject& object) { return roleOf(object) == ElementRole::Item; }
bool isColumn(const QorObject& object) { return kindOf(object) == ElementKind::Column; }
bool holdsProducts(const QorObject& object) { return object.getElement().product != ElementKind::Other; }
bool carriesItems(const QorObject& object) { return isShelf(object) || isBay(object); }
bool isPutIntoBay(const QorObject& object) { return isShelf(object) || isPlanoItem(object); }
bool isLabel(const QorObject& object) { return kindOf(object) == ElementKind::Label; }

bool comesAsBox(const QorObject& item)
{
    return kindOf(item) == ElementKind::Product && getNumber(item, "parashape") == 1;
}

int countProducts(const QorObject& element)
{
    if (roleOf(element) == ElementRole::Product) // its parts are none
        return 1;
    const List<SO>& parts = element.getSOs();
    return static_cast<int>(std::count_if(parts.begin(), parts.end(), [](const SO& part) {
        return part.getObject() && !isLabel(*part.getObject());
    }));
}

bool isCustomBay(const QorObject& item)
{
    return kindOf(item) == ElementKind::Tool && hasPropType(item, "CUSTOM BAY");
}

Str itemNameInside(QorObject& object)
{
    const QorObject* const item = productInside(object, Tools::Included);
    return item ? item->getUserDataValue("name") : Str();
}

QorObject& makeProductColumn(QorObject& item, QorUniverse& universe, const ToolCatalogue& catalogue)
{
    switch (kindOf(item)) {
    case ElementKind::Product:
        return wrapProduct(item, universe);
    case ElementKind::Tester:
        return wrapTester(item, universe);
    case ElementKind::Tool:
        return isCustomBay(item) ? item : wrapTool(item, universe, catalogue);
    case ElementKind::Column:
        return item.getUniverse() == &universe
                   ? item
                   : universe.objects.add(universe.objects.makeUniqueName(item.getName()), &item);
    default:
        return item;
    }
}

void layOutProducts(QorObject& column, QorObject& product, int count)
{
    const float depth = product.getBox().size().x + ProductGap;
    const Vect3 turn{0, 0, rollOf(column)};
    column.releaseAllSOs();
    for (int i = 0; i < count; ++i)
        column.createSOAt(frontPlace(product) - Vect3{static_cast<float>(i) * depth, 0, 0}, turn, {1, 1, 1},
                          1, &product);
    placeColumnHooks(column);
}

bool isLaidOut(const QorObject& column)
{
    const SO* const first = column.getSOs().getFirst();
    return first && first->getObject() && first->getPosition() == frontPlace(*first->getObject()) &&
           first->getOrientation() == Vect3{0, 0, rollOf(column)};
}

void addStackHooks(QorObject& column)
{
    column.addParentHook(plano_hook::Stacked, {}, {}, true);
    column.addChildHook(plano_hook::Stacked, {}, {}, false, false);
    placeColumnHooks(column);
}

void placeColumnHooks(QorObject& column)
{
    constexpr float Gap = 0.1f; // between two that stand on each other
    const Box3 box = column.getBox();
    if (!box.valid()) // the model of its products could not be had
        return;
    const float middle = box.center().y;
    for (ChildHookReference& hook : column.getChildHooks()) {
        if (hook.getClass() == plano_hook::Product)
            place(hook, {box.max.x, middle, box.min.z});
        else if (hook.getClass() == plano_hook::Stacked)
            place(hook, {box.max.x, middle, box.min.z - Gap});
        else if (hook.getClass() == plano_hook::Peg) // behind its back, near the top
            place(hook, {box.min.x - 1, middle, box.max.z - 15});
    }
    if (ParentHookReference* const top = column.findParentHook(plano_hook::Stacked))
        place(*top, {box.max.x, middle, box.max.z + Gap});
}

void setColumnHotSpots(QorObject& column)
{
    const Box3 box = column.getBox();
    if (!box.valid())
        return;
    const List<HotSpot>& spots = column.getHotSpots();
    while (spots.count() > 2)
        column.removePoint(*spots.getLast());
    while (spots.count() < 2)
        column.newHotSpot();
    place(*spots.getFirst(), {box.max.x, box.min.y - SpotGap, box.min.z});
    place(*spots.getLast(), {box.max.x, box.max.y + SpotGap, box.min.z});
}

bool rollBy(QorObject& column, float angle)
{
    if (column.getUserData().empty())
        return false;
    const float roll = wrapAngle(rollOf(column) + angle);
    column.setUserDataValue("roll", floatToText(roll < 1e-6f ? 0 : roll));
    return true;
}

Str makeProductProperties(std::string_view type, const ProductTexts& texts, Color24 color)
{
    Str properties;
    const auto add = [&](std::string_view key, std::string_view value) {
        properties.append(key).append("=").append(toPropertyValue(value)).append(",");
    };
    add("type", type);
    add("reference", texts.reference);
    add("brand", texts.brand);
    add("brandline", texts.brandLine);
    add("name", texts.name);
    add("color", intToText(color.toColorRef()));
    return properties + "parashape=1";
}

Color24 getProductColor(const QorObject& product)
{
    const Str color = product.getUserDataValue("color");
    return color.empty() ? Color24::rgb(255, 255, 255)
                         : Color24::fromColorRef(static_cast<std::uint32_t>(textToInt(color)));
}

} // namespace qorin
