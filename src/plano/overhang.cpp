#include "plano/overhang.h"

#include "plano/elements.h"
#include "plano/item_places.h"
#include "plano/mounting.h"
#include "plano/outlook.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorin {

namespace {

// The product, or who stands on it.
bool passesShelf(SO& product)
{
    const SO* const shelf = product.getHookParent();
    if (!shelf || !carriesItems(*shelf->getObject()))
        return false;
    const auto passes = [](const Box3& box, const Box3& board) {
        return box.min.y < board.min.y - TouchTolerance || box.max.y > board.max.y + TouchTolerance;
    };
    // Nearly all are like this, and there may be a hundred thousand.
    if (shelf->getMatrix().linear == Mat3() && !product.latestUser())
        return passes(product.getBox(), shelf->getBox());
    const Mat4 toShelf = inverse(shelf->getMatrix());
    const Box3& board = shelf->getObject()->getBox();
    const WorkSOs pile = withHookedItems(product);
    return std::any_of(pile.begin(), pile.end(), [&](const SO* item) {
        if (!item->getObject())
            return false;
        return passes(item->getObject()->getBox().transformed(item->getMatrix() * toShelf), board);
    });
}

WorkSOs findOverhanging(const QorObject& planogram) { return productColumnsOf(planogram, passesShelf); }

Box3 boxOfPile(SO& lowest)
{
    Box3 pile;
    for (const SO* const item : withHookedItems(lowest))
        pile.merge(item->getBox());
    return pile;
}

} // namespace

Overhang::Overhang(const QorObject& planogram, Footings footings, PartsUntil known) : kind_(footings)
{
    WorkSOs products = findOverhanging(planogram);
    std::erase_if(products, [&](const SO* product) { return !known.include(*product); });
    footings_ = findFootings(planogram, products, known);
    if (footings != Footings::Kept)
        std::erase_if(footings_, [](const auto& entry) { return !isCarried(*entry.first, entry.second); });
    growths_ = growthsOf(products);
}

// From end to end.
bool Overhang::isCarried(const SO& product, const Footing& footing)
{
    constexpr float LargestStep = 1;
    const Box3& box = product.getObject()->getBox();
    float end = box.min.y;
    for (bool hasGrown = true; std::exchange(hasGrown, false);) {
        for (const auto& [carrier, place] : footing) {
            if (std::abs(place.max.z - box.min.z) >= LargestStep || place.min.y > end + TouchTolerance ||
                place.max.y <= end)
                continue;
            end = place.max.y;
            hasGrown = true;
        }
    }
    return end > box.max.y - TouchTolerance;
}

bool Overhang::settle(QorObject& planogram) const
{
    const WorkSOs products = findOverhanging(planogram);
    const FootingByProduct footings = findFootings(planogram, products);
    return std::all_of(products.begin(), products.end(), [&](SO* product) {
        const auto now = footings.find(product), before = footings_.find(product);
        return (now != footings.end() && before != footings_.end() && isSame(now->second, before->second)) ||
               findRoom(planogram, *product);
    });
}

bool Overhang::carriesAll(const QorObject& planogram)
{
    const WorkSOs products = findOverhanging(planogram);
    const FootingByProduct footings = findFootings(planogram, products);
    return std::ranges::all_of(products, [&](const SO* product) {
        const auto footing = footings.find(product);
        return footing != footings.end() && isCarried(*product, footing->second);
    });
}

bool Overhang::allowsShelvesAt(const Box3& place, const QorObject& planogram, PartsUntil known)
{
    const WorkSOs products = findOverhanging(planogram);
    const FootingByProduct footings = findFootings(planogram, products, known);
    return std::ranges::all_of(products, [&](SO* product) {
        return footings.contains(product) && !place.overlaps(boxOfPile(*product), -TouchTolerance);
    });
}

// Along its own shelf or, where that is full, on another one of its bay.
bool Overhang::findRoom(QorObject& planogram, SO& product) const
{
    const SO* const shelf = product.getHookParent();
    const SO* const bay = kind_ == Footings::ChosenAnew && shelf ? shelf->getHookParent() : nullptr;
    ItemPlaces before;
    if (bay)
        before.note(planogram.getSOsFromHighest());
    if (seatOnShelf(planogram, product, Seating::MoveItem, growths_))
        return true;
    if (!bay)
        return false;
    WorkSOs others = shelvesOf(*bay);
    const auto distanceTo = [height = product.getAbsolutePosition().z](const SO* other) {
        return std::abs(other->getBox().max.z - height);
    };
    std::ranges::stable_sort(others, {}, distanceTo);
    return std::ranges::any_of(others, [&](SO* other) {
        before.putBack();
        return other != shelf && canTakeProduct(*other, *product.getObject()) && hookTo(product, *other) &&
               seatOnShelf(planogram, product, Seating::MoveItem);
    });
}

Overhang::FootingByProduct Overhang::findFootings(const QorObject& planogram, const WorkSOs& products,
                                                  PartsUntil known)
{
    WorkSOs carriers;
    if (!products.empty())
        for (SO& part : planogram.getSOs())
            if (part.getObject() && isShelf(*part.getObject()) && known.include(part))
                carriers.push_back(&part);
    FootingByProduct footings;
    for (SO* const product : products) {
        const Box3 pile = boxOfPile(*product);
        const Mat4 toProduct = inverse(product->getMatrix());
        for (const SO* const carrier : carriers)
            if (carrier->getBox().overlaps(pile, -TouchTolerance))
                footings[product][carrier] =
                    carrier->getObject()->getBox().transformed(carrier->getMatrix() * toProduct);
    }
    return footings;
}

bool Overhang::isSame(const Footing& now, const Footing& before)
{
    return std::equal(now.begin(), now.end(), before.begin(), before.end(), [](const auto& a, const auto& b) {
        return a.first == b.first && vectorsNear(a.second.min, b.second.min, TouchTolerance) &&
               vectorsNear(a.second.max, b.second.max, TouchTolerance);
    });
}

} // namespace qorin
