#include "plano/free_room.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/item_places.h"
#include "plano/outlook.h"
#include "plano/shelf_geometry.h"
#include "scene/snapping.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

namespace qorin {

namespace {

std::vector<Box3> boxesWith(const SO& parent)
{
    std::vector<Box3> boxes{parent.getBox()};
    for (const SO* const item : hookedItemsOf(parent))
        boxes.push_back(item->getBox());
    return boxes;
}

std::vector<Box3> boxesBeside(const SO& shelf, const SO& bay)
{
    std::vector<Box3> boxes;
    for (const SO* const part : hookedItemsOf(bay))
        if (!part->hangsOn(shelf) && part->getObject() &&
            (isShelf(*part->getObject()) || isPlanoItem(*part->getObject())))
            boxes.push_back(part->getBox());
    return boxes;
}

Box3 footprint(Box3 box)
{
    if (box.valid()) {
        box.min.z = 0;
        box.max.z = 1;
    }
    return box;
}

// Things, and the box around them all.
struct Group {
    void add(const SO& part)
    {
        parts.push_back(&part);
        around.merge(part.getBox());
    }

    std::vector<const SO*> parts;
    Box3 around;
};

void addClash(Clashes& clashes, const SO& a, const SO& b)
{
    clashes.insert(std::less<>()(&a, &b) ? std::pair(&a, &b) : std::pair(&b, &a));
}

void addClashes(Clashes& clashes, const Group& group, const Group& other)
{
    if (!group.around.overlaps(other.around, TouchTolerance))
        return;
    for (const SO* const part : group.parts)
        if (part->getBox().overlaps(other.around, TouchTolerance))
            for (const SO* const next : other.parts)
                if (collide(*part, *next))
                    addClash(clashes, *part, *next);
}

bool areKnown(const Clashes& clashes, const Clashes& before)
{
    return std::includes(before.begin(), before.end(), clashes.begin(), clashes.end());
}

// Strips, labels and the like are not in anybody's way.
bool isSolid(const QorObject& object)
{
    return isShelf(object) || holdsProducts(object) || hasType(object, "BayBack") ||
           hasType(object, "BaySide");
}

// Nothing stands on it, and it stands on a shelf.
bool standsAlone(const SO& item)
{
    const SO* const parent = item.getHookParent();
    return item.getHookedInstances().empty() && parent && isShelf(*parent->getObject());
}

// A board that is tilted goes into others, and into tall products.
bool mayBeTiltedInto(const SO& a, const SO& b)
{
    const auto isProduct = [](const SO& part) { return holdsProducts(*part.getObject()); };
    if (isProduct(a) && isProduct(b))
        return false;
    return (!isProduct(a) || standsAlone(a)) && (!isProduct(b) || standsAlone(b));
}

// Of a shelf, with all that stands on it.
Clashes findClashes(const SO& shelf)
{
    Group own, others;
    for (const SO& part : shelf.getHolder().getSOs())
        if (part.getObject() && isSolid(*part.getObject()) && &part != shelf.getHookParent())
            (part.hangsOn(shelf) ? own : others).add(part);
    Clashes clashes;
    addClashes(clashes, others, own);
    return clashes;
}

Range widthOfBay(const SO& shelf)
{
    const SO* const bay = shelf.getHookParent();
    if (!bay)
        return {0, 0};
    const Box3 box = computeBayBox(*bay, inverse(bay->getMatrix()));
    return {box.min.y, box.max.y};
}

// Whether a product, or who stands on it, reaches over an end of its shelf, or of the back on whose pegs it
// hangs.
bool passesShelf(SO& product)
{
    const SO* const shelf = product.getHookParent();
    const ElementKind kind = shelf ? kindOf(*shelf->getObject()) : ElementKind::Other;
    if (kind != ElementKind::Shelf && kind != ElementKind::Bay)
        return false;
    const Mat4 toShelf = inverse(shelf->getMatrix());
    const Box3& board = shelf->getObject()->getBox();
    const WorkSOs pile = withHookedItems(product);
    return std::any_of(pile.begin(), pile.end(), [&](const SO* item) {
        if (!item->getObject())
            return false;
        const Box3 box = item->getObject()->getBox().transformed(item->getMatrix() * toShelf);
        return box.min.y < board.min.y - TouchTolerance || box.max.y > board.max.y + TouchTolerance;
    });
}

WorkSOs findOverhanging(const QorObject& planogram)
{
    WorkSOs products = productColumnsOf(planogram);
    std::erase_if(products, [](SO* product) { return !passesShelf(*product); });
    return products;
}

Footings footingsOf(const QorObject& planogram, const WorkSOs& products)
{
    WorkSOs carriers;
    if (!products.empty())
        for (SO& part : planogram.getSOs())
            if (part.getObject() && (isShelf(*part.getObject()) || hasType(*part.getObject(), "BayBack")))
                carriers.push_back(&part);
    Footings footings;
    for (SO* const product : products) {
        Box3 pile;
        for (const SO* const item : withHookedItems(*product))
            pile.merge(item->getBox());
        const Mat4 toProduct = inverse(product->getMatrix());
        for (const SO* const carrier : carriers)
            if (carrier->getBox().overlaps(pile, -TouchTolerance))
                footings[product][carrier] =
                    carrier->getObject()->getBox().transformed(carrier->getMatrix() * toProduct);
    }
    return footings;
}

bool isSame(const Footing& now, const Footing& before)
{
    return std::equal(now.begin(), now.end(), before.begin(), before.end(), [](const auto& a, const auto& b) {
        return a.first == b.first && vectorsNear(a.second.min, b.second.min, TouchTolerance) &&
               vectorsNear(a.second.max, b.second.max, TouchTolerance);
    });
}

// A product may stand on two shelves that join, or hang on two backs. When these come apart, it has to find
// room again. False when there is none.
bool seatOverhanging(QorObject& planogram, const BaysBefore& before)
{
    const WorkSOs products = findOverhanging(planogram);
    const Footings footings = footingsOf(planogram, products);
    return std::all_of(products.begin(), products.end(), [&](SO* product) {
        const auto now = footings.find(product), then = before.footings.find(product);
        return (now != footings.end() && then != before.footings.end() &&
                isSame(now->second, then->second)) ||
               seatOnShelf(planogram, *product, Seating::MoveItem, before.growths);
    });
}

} // namespace

Range freeWayOf(const SO& shelf)
{
    constexpr float Endless = std::numeric_limits<float>::infinity();
    Range way{-Endless, Endless};
    const SO* const bay = shelf.getHookParent();
    if (!bay)
        return way;
    const std::vector<Box3> others = boxesBeside(shelf, *bay);
    for (const Box3& own : boxesWith(shelf)) {
        for (const Box3& other : others) {
            if (!footprint(own).overlaps(footprint(other), TouchTolerance))
                continue;
            // What is in each other already does not hold the shelf.
            if (other.min.z > own.max.z - TouchTolerance)
                way.high = std::min(way.high, std::max(0.0f, other.min.z - own.max.z));
            else if (other.max.z < own.min.z + TouchTolerance)
                way.low = std::max(way.low, std::min(0.0f, other.max.z - own.min.z));
        }
    }
    return way;
}

bool hangShelf(SO& shelf, float height)
{
    const BaysBefore before(shelf.getHolder());
    if (!snapToNearestParent(shelf, {1, 1, 0}))
        return false;
    shelf.setOrientation({}); // it has taken the turn of the bay along from which it was copied
    shelf.setPosition(clampShelfZ(shelf, {0, 0, height}));
    const WorkSOs parts = hookedItemsOf(*shelf.getHookParent());
    const bool isFree = std::none_of(parts.begin(), parts.end(), [&](const SO* part) {
        return part != &shelf && part->getObject() &&
               (isShelf(*part->getObject()) || isPlanoItem(*part->getObject())) && collide(shelf, *part);
    });
    return isFree && lineUpWithProducts(shelf.getHolder(), before);
}

Clashes findBaysInEachOther(const QorObject& planogram)
{
    struct Bay {
        const SO* bay;
        Box3 box;
        Group products;
    };
    std::vector<Bay> bays;
    for (SO* const bay : baysOf(planogram)) {
        bays.push_back({bay, computeBayBox(*bay), {}});
        for (const SO* const item : withHookedItems(*bay))
            if (item->getObject() && holdsProducts(*item->getObject()))
                bays.back().products.add(*item);
    }
    Clashes clashes;
    for (auto bay = bays.begin(); bay != bays.end(); ++bay) {
        for (auto other = bays.begin(); other != bay; ++other) {
            if (bay->box.overlaps(other->box, TouchTolerance) &&
                collide(*bay->bay, *other->bay, computeBayBox))
                addClash(clashes, *bay->bay, *other->bay);
            addClashes(clashes, bay->products, other->products);
        }
    }
    return clashes;
}

BaysBefore::BaysBefore(const QorObject& planogram)
    : all(baysOf(planogram)),
      inEachOther(findBaysInEachOther(planogram))
{
    const WorkSOs overhanging = findOverhanging(planogram);
    footings = footingsOf(planogram, overhanging);
    growths = growthsOf(planogram, overhanging);
}

bool lineUpWithProducts(QorObject& planogram, const BaysBefore& before)
{
    const ItemPlaces places(planogram);
    lineUpBays(planogram);
    if (seatOverhanging(planogram, before) && areKnown(findBaysInEachOther(planogram), before.inEachOther))
        return true;
    places.putBack();
    return false;
}

bool lineUpWithProducts(QorObject& planogram)
{
    // What has changed already may have carried somebody. Who finds no room stays, and holds no bay.
    BaysBefore before(planogram);
    Footings footings = std::exchange(before.footings, {});
    if (lineUpWithProducts(planogram, before))
        return true;
    before.footings = std::move(footings);
    return lineUpWithProducts(planogram, before);
}

void lineUpNewBays(QorObject& planogram, const BaysBefore& before)
{
    if (lineUpWithProducts(planogram, before))
        return;
    for (const SO* const bay : baysOf(planogram))
        if (std::find(before.all.begin(), before.all.end(), bay) == before.all.end())
            bay->getObject()->setUserDataValue("free", "1");
}

ShelfBefore::ShelfBefore(const SO& shelf)
    : width_(widthOfBay(shelf)),
      orientation_(shelf.getOrientation()),
      clashes_(findClashes(shelf)),
      bays_(shelf.getHolder())
{
}

bool ShelfBefore::settle(SO& shelf) const
{
    const Range width = widthOfBay(shelf);
    const bool isAsWide =
        std::abs(width.low - width_.low) + std::abs(width.high - width_.high) < TouchTolerance;
    QorObject& planogram = shelf.getHolder();
    if (!(isAsWide ? seatOverhanging(planogram, bays_) : lineUpWithProducts(planogram, bays_)))
        return false;
    Clashes clashes = findClashes(shelf);
    if (shelf.getOrientation() != orientation_)
        std::erase_if(clashes,
                      [](const auto& clash) { return mayBeTiltedInto(*clash.first, *clash.second); });
    return areKnown(clashes, clashes_);
}

bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation)
{
    const ItemPlaces places(shelf.getHolder());
    const ShelfBefore before(shelf);
    shelf.setPosition(position);
    shelf.setOrientation(orientation);
    if (before.settle(shelf))
        return true;
    places.putBack();
    return false;
}

} // namespace qorin
