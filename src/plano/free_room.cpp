#include "plano/free_room.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/item_places.h"
#include "plano/outlook.h"
#include "plano/seating.h"
#include "plano/working_sets.h"

#include <algorithm>
#include <cmath>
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

// Two boxes are apart when they are so along the axes of one of them.
bool standInEachOther(const SO& a, const SO& b)
{
    const auto overlapAlong = [&](const SO& axes) {
        const Mat4 toAxes = inverse(axes.getMatrix());
        return computeBayBox(a, toAxes).overlaps(computeBayBox(b, toAxes), TouchTolerance);
    };
    return overlapAlong(a) && overlapAlong(b);
}

// Strips, labels and the like are not in anybody's way.
bool isSolid(const QorObject& object)
{
    return isShelf(object) || holdsProducts(object) || hasType(object, "BayBack") ||
           hasType(object, "BaySide");
}

bool isInPile(const SO& item)
{
    const SO* const parent = item.getHookParent();
    return isPlanoItem(*item.getObject()) &&
           (!item.getHookedInstances().empty() || (parent && isPlanoItem(*parent->getObject())));
}

bool isBoardInNoPile(const SO& a, const SO& b)
{
    return !(holdsProducts(*a.getObject()) && holdsProducts(*b.getObject())) && !isInPile(a) && !isInPile(b);
}

bool passesShelf(const SO& product)
{
    const SO* const shelf = product.getHookParent();
    if (!shelf || !isShelf(*shelf->getObject()))
        return false;
    const Box3 box = product.getObject()->getBox().transformed(product.getMatrix() *
                                                               inverse(shelf->getMatrix())),
               &board = shelf->getObject()->getBox();
    return box.min.y < board.min.y - TouchTolerance || box.max.y > board.max.y + TouchTolerance;
}

// A product may stand on two shelves that join. When these come apart, it has to find room again. False when
// there is none.
bool seatOverhanging(QorObject& planogram)
{
    WorkSOs products = productColumnsOf(planogram);
    std::erase_if(products, [](const SO* product) { return !passesShelf(*product); });
    const Growths growths = growthsOf(planogram, products);
    return std::all_of(products.begin(), products.end(), [&](SO* product) {
        return seatOnShelf(planogram, *product, Seating::MoveItem, growths);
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

int countBaysInEachOther(const QorObject& planogram)
{
    const WorkSOs bays = baysOf(planogram);
    int count = 0;
    for (std::size_t i = 0; i < bays.size(); ++i)
        for (std::size_t other = 0; other < i; ++other)
            count += standInEachOther(*bays[i], *bays[other]);
    return count;
}

bool carriesFreely(const SO& part)
{
    std::vector<const SO*> carried, others;
    for (const SO* const product : productColumnsOf(part.getHolder()))
        (product->hangsOn(part) ? carried : others).push_back(product);
    return std::none_of(carried.begin(), carried.end(), [&](const SO* product) {
        return std::any_of(others.begin(), others.end(),
                           [&](const SO* other) { return collide(*product, *other); });
    });
}

bool lineUpWithProducts(QorObject& planogram)
{
    const ItemPlaces places(planogram);
    const int countBefore = countBaysInEachOther(planogram);
    lineUpBays(planogram);
    // The row may have closed up towards a bay that stands free, and whose products reach farther than
    // itself.
    const WorkSOs bays = baysOf(planogram);
    const bool isFree = std::all_of(bays.begin(), bays.end(), [](const SO* bay) {
        return bay->getObject()->getUserDataValue("free") != "1" || carriesFreely(*bay);
    });
    if (isFree && countBaysInEachOther(planogram) <= countBefore && seatOverhanging(planogram))
        return true;
    places.putBack();
    return false;
}

ShelfRoom::ShelfRoom(const SO& shelf)
    : width_(widthOfBay(shelf)),
      orientation_(shelf.getOrientation()),
      clashes_(findClashes(shelf))
{
}

Range ShelfRoom::widthOfBay(const SO& shelf)
{
    const SO* const bay = shelf.getHookParent();
    if (!bay)
        return {0, 0};
    const Box3 box = computeBayBox(*bay, inverse(bay->getMatrix()));
    return {box.min.y, box.max.y};
}

std::vector<ShelfRoom::Clash> ShelfRoom::findClashes(const SO& shelf)
{
    std::vector<const SO*> own, others;
    Box3 around;
    for (const SO& part : shelf.getHolder().getSOs()) {
        if (!part.getObject() || !isSolid(*part.getObject()) || &part == shelf.getHookParent())
            continue;
        const bool isOwn = part.hangsOn(shelf);
        (isOwn ? own : others).push_back(&part);
        if (isOwn)
            around.merge(part.getBox());
    }
    std::vector<Clash> clashes;
    for (const SO* const other : others)
        if (other->getBox().overlaps(around, TouchTolerance))
            for (const SO* const part : own)
                if (collide(*part, *other))
                    clashes.emplace_back(part, other);
    return clashes;
}

bool ShelfRoom::settle(SO& shelf) const
{
    const Range width = widthOfBay(shelf);
    const bool isAsWide =
        std::abs(width.low - width_.low) + std::abs(width.high - width_.high) < TouchTolerance;
    if (!(isAsWide ? seatOverhanging(shelf.getHolder()) : lineUpWithProducts(shelf.getHolder())))
        return false;
    const bool isTilted = shelf.getOrientation() != orientation_;
    const std::vector<Clash> clashes = findClashes(shelf);
    return std::all_of(clashes.begin(), clashes.end(), [&](const Clash& clash) {
        return std::find(clashes_.begin(), clashes_.end(), clash) != clashes_.end() ||
               (isTilted && isBoardInNoPile(*clash.first, *clash.second));
    });
}

bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation)
{
    const ItemPlaces places(shelf.getHolder());
    const ShelfRoom room(shelf);
    shelf.setPosition(position);
    shelf.setOrientation(orientation);
    if (room.settle(shelf))
        return true;
    places.putBack();
    return false;
}

} // namespace qorin
