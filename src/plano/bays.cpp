#include "plano/bays.h"

#include "core/numbers.h"
#include "core/property_map.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/outlook.h"
#include "plano/overhang.h"
#include "plano/schematic_box.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"
#include "scene/qor_object.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <utility>

namespace qorin {

namespace {

// A column holds its products, and perhaps a label behind them.
SO* labelOf(const QorObject& column)
{
    SO* const last = column.getSOs().getLast();
    return last && last->getObject() && isLabel(*last->getObject()) ? last : nullptr;
}

// How far back products can reach where a column stands or hangs. Nothing when it does neither.
std::optional<float> depthBehind(const SO& item)
{
    for (const SO* holder = item.getHookParent(); holder; holder = holder->getHookParent()) {
        const QorObject* const object = holder->getObject();
        if (object && isShelf(*object))
            return object->getBox().size().x - frontOffset(*holder);
        if (object && isBay(*object))
            return getPegsDepth(*holder);
    }
    return std::nullopt;
}

// The same column may stand in several places: it has to fit into all of them.
int countFor(const QorObject& column, const QorObject& product)
{
    constexpr int Most = 100;
    float depth = std::numeric_limits<float>::max();
    for (const SO* const item : column.getSOsShowingThis())
        depth = std::min(depth, depthBehind(*item).value_or(depth));
    const float fitting = std::floor(depth / (product.getBox().size().x + ProductGap));
    const int most = static_cast<int>(Range{1, Most}.clamp(fitting));
    const int wanted = getNumber(column, "prodCount");
    return wanted > 0 ? std::min(wanted, most) : most;
}

Str labelTextOf(const QorObject& product)
{
    const Str label = product.getUserDataValue("label");
    return label.empty() ? product.getUserDataValue("name") : label;
}

// A box has its product's name on the front already, and a low one has no room for both.
bool needsLabel(const QorObject& product)
{
    return !comesAsBox(product) || labelTextOf(product) != product.getUserDataValue("name");
}

// On the face of the first product, near its top. One that says the same already stays.
void labelColumn(QorObject& column, const QorObject& product, const LabelStyle& style)
{
    const Box3 front = column.getSOs().getFirst()->getBox();
    const Str text = labelTextOf(product);
    const Str key =
        text + ':' + style.fontName + ':' + floatToText(style.fontSize) + ':' + floatToText(front.size().y);
    SO* label = labelOf(column);
    if (label && !(label->getObject()->getProperties().has("look", key) && findText(*label->getObject()))) {
        removeSchematicBox(*label);
        label = nullptr;
    }
    if (!label) {
        QorObject& plate = makeSchematicBox(*column.getUniverse(),
                                            labelFor(front.size().y, text, style.fontName, style.fontSize));
        plate.setUserData(typeProperty(ElementKind::Label) + ",look=" + toPropertyValue(key));
        label = column.createSO(&plate);
    }
    label->setPosition({0.01f, 0, front.max.z - 5 - 0.75f * style.fontSize}); // a product may become higher
}

void updateColumn(QorObject& column, const LabelStyle& style)
{
    fillColumn(column);
    const QorObject* const product = productInside(column);
    const bool isRead = product && !isUnread(*product);
    if (!style.onColumns || (isRead && !needsLabel(*product))) {
        if (SO* const label = labelOf(column))
            removeSchematicBox(*label);
    } else if (isRead) { // else the label is all that tells what stood there
        labelColumn(column, *product, style);
    }
    if (product && !isRead)
        return;
    placeColumnHooks(column); // the product may have another size
    if (getMount(column) == Mount::OnShelf)
        setColumnHotSpots(column);
}

// A product may reach over to the next bay as long as both are turned alike, and finds room there or
// elsewhere. The bay would leave a gap for it.
float wayBehind(const StandingBay& bay, const StandingBay& other)
{
    if (!bay.box.overlaps(other.box, TouchTolerance)) {
        float way = std::numeric_limits<float>::max();
        for (const auto& [own, next] : {std::pair(&bay.products, &other.products),
                                        {&bay.boards, &other.onPegs},
                                        {&bay.onPegs, &other.boards}})
            if (own->around.overlaps(next->around, TouchTolerance))
                way = std::min(way, next->around.max.y - own->around.min.y);
        return way;
    }
    Box3 occupied = other.box;
    if (!Outlook(*bay.bay).isSharedBy(*other.bay))
        occupied.merge(other.products.around);
    return occupied.max.y - bay.box.min.y;
}

// Moves a bay to the right, until it stands in none of the others. Answers how far.
float standBehind(SO& bay, const std::vector<StandingBay>& others, const Clashes& before)
{
    float way = 0;
    while (!others.empty()) {
        const StandingBay own(bay);
        const auto obstacle = std::find_if(others.begin(), others.end(), [&](const StandingBay& other) {
            return !areKnown(findClashes(own, other), before);
        });
        if (obstacle == others.end())
            break;
        const float step = wayBehind(own, *obstacle);
        const Vect3 place = bay.getPosition();
        bay.setPosition(place + Vect3{0, step, 0});
        if (bay.getPosition() == place) // so far away that a step makes no difference
            break;
        way += step;
    }
    return way;
}

// In a row that goes as far as `end`.
Vect3 placeInRow(const SO& bay, const Box3& box, float end)
{
    const Vect3 place = bay.getPosition();
    return {0, end + place.y - box.min.y, place.z};
}

// Nothing when one of them may have to move. Behind a gap, which a free one may have made, only a closer look
// would tell.
std::optional<float> endOfRow(std::span<SO* const> row)
{
    float end = 0;
    for (const SO* const bay : row) {
        const Box3 box = computeBayBox(*bay);
        if (bay->getOrientation() != Vect3() ||
            !vectorsNear(bay->getPosition(), placeInRow(*bay, box, end), SamePlace))
            return std::nullopt;
        end += box.size().y;
    }
    return end;
}

bool hasProductsIn(const QorObject& planogram, const Box3& box)
{
    bool hasSome = false;
    planogram.visitInstanceGroups([&](const Box3& around, std::span<const PlacedInstance> group) {
        hasSome =
            hasSome ||
            (around.overlaps(box, TouchTolerance) &&
             std::ranges::any_of(group, [&](const PlacedInstance& other) {
                 return other.object->getBox().transformed(other.matrix).overlaps(box, TouchTolerance) &&
                        holdsProducts(*other.object);
             }));
    });
    return hasSome;
}

void updateTesterHook(QorObject& stub, float frontMargin)
{
    const Box3& box = stub.getBox();
    if (!box.valid()) // its model cannot be read
        return;
    if (ChildHookReference* const hook = stub.findChildHook(plano_hook::Product))
        hook->setPosition(
            {box.min.x - std::max(1.0f, frontMargin - 10 - box.size().x), box.center().y, box.min.z});
}

void updateShelfItems(SO& shelf, const LabelStyle& style, const std::unordered_set<const SO*>* only)
{
    for (SO* const item : withHookedItems(shelf)) {
        QorObject* const object = item->getObject();
        if (!object || (only && !only->count(item)))
            continue;
        const ElementKind kind = kindOf(*object);
        if (kind == ElementKind::Column)
            updateColumn(*object, style);
        else if (kind == ElementKind::TesterStub)
            updateTesterHook(*object, frontOffset(shelf));
        else if (kind == ElementKind::ToolStub)
            applyWidthFlag(*item);
    }
}

} // namespace

Str getBayName(const SO& bay, int number)
{
    const Str name = bay.getObject()->getUserDataValue("name");
    return name.empty() ? "Bay " + intToText(number) : name;
}

void lineUpBays(QorObject& planogram, const Clashes& before, const SO* inHand)
{
    std::vector<StandingBay> free; // so far
    WorkSOs row;
    float end = 0;
    for (SO* const bay : baysOf(planogram)) {
        if (standsFree(*bay)) {
            if (bay == inHand) {
                std::vector<StandingBay> all = free;
                for (SO* const other : row)
                    all.emplace_back(*other);
                standBehind(*bay, all, before);
            }
            free.emplace_back(*bay);
        } else {
            bay->setOrientation({});
            const Box3 box = computeBayBox(*bay); // a shelf may reach over one side
            bay->setPosition(placeInRow(*bay, box, end));
            end += standBehind(*bay, free, before) + box.size().y;
            row.push_back(bay);
        }
    }
}

bool areLinedUp(const QorObject& planogram) { return endOfRow(baysOf(planogram, Bays::InRow)).has_value(); }

bool joinRow(SO& bay, PartsUntil before)
{
    const QorObject& planogram = bay.getHolder();
    WorkSOs others = baysOf(planogram);
    if (others.back() != &bay || standsFree(bay) || bay.getOrientation() != Vect3())
        return false;
    others.pop_back();
    const auto row = std::stable_partition(others.begin(), others.end(),
                                           [](const SO* other) { return standsFree(*other); });
    const std::optional<float> end = endOfRow({row, others.end()});
    if (!end)
        return false;
    Box3 box = computeBayBox(bay);
    const Vect3 place = placeInRow(bay, box, *end), way = place - bay.getPosition();
    box = {box.min + way, box.max + way};
    const auto isInTheWay = [&](const SO* other) {
        return computeBayBox(*other).overlaps(box, TouchTolerance);
    };
    if (std::any_of(others.begin(), row, isInTheWay) || hasProductsIn(planogram, box) ||
        !Overhang::allowsShelvesAt(box, planogram, before))
        return false;
    const SO::Thaw thaw(bay);
    bay.setPosition(place);
    return true;
}

void fillColumn(QorObject& column)
{
    const SO* const first = column.getSOs().getFirst();
    QorObject* const product = first ? first->getObject() : nullptr;
    SO* const label = labelOf(column);
    if (!product || first == label || !product->getBox().valid())
        return;
    const int count = countFor(column, *product);
    if (static_cast<int>(column.getSOs().count()) == count + (label ? 1 : 0) && isLaidOut(column))
        return;
    if (label)
        removeSchematicBox(*label);
    layOutProducts(column, *product, count);
}

void updateBay(const SO& bay, const LabelStyle& style, const std::unordered_set<const SO*>* only)
{
    for (SO* const shelf : shelvesOf(bay))
        if (!only || only->count(shelf))
            updateShelfItems(*shelf, style, only);
    for (SO* const tool : toolsOf(bay))
        applyWidthFlag(*tool);
    for (SO* const item : hookedColumnsOf(bay))
        if ((!only || only->count(item)) && getMount(*item->getObject()) == Mount::OnPegs)
            updateColumn(*item->getObject(), style);
}

} // namespace qorin
