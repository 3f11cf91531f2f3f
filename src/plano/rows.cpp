#include "plano/rows.h"

#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/shelf_geometry.h"

#include <cmath>
#include <utility>

namespace qorin {

namespace {

constexpr float LargestStep = 0.5f; // hardly seen

} // namespace

bool Rows::Shelf::joins(const Shelf& other) const
{
    return !isLimited && !other.isLimited && vectorsNear(up, other.up, 0.001f) &&
           std::abs(height - other.height) < LargestStep && frontLine < other.box.max.x + LargestStep &&
           other.frontLine < box.max.x + LargestStep;
}

void Rows::addShelf(SO& shelf)
{
    if (outlook_.isSharedBy(shelf))
        add(shelf, maxFacings(shelf).has_value());
    else
        turnedShelves_.push_back(&shelf);
}

void Rows::add(SO& instance, bool isLimited)
{
    const Mat4& place = instance.getMatrix();
    const Vect3 up = normalised(place.linear.z);
    const float height = dot(instance.getObject()->getBox().max * place, up);
    const Box3 box = outlook_.boxOf(instance);
    shelves_.push_back({&instance, box, up, height, box.max.x - frontOffset(instance), isLimited});
}

Range Rows::rowOf(const Pile& pile) const
{
    const Shelf* const shelf = findShelf(pile.lowest().getHookParent());
    if (shelf && holdsProducts(*pile.lowest().getObject()))
        return rowOf(*shelf);
    const Box3 box = outlook_.boxOf(pile.lowest());
    const Range all = lengthOfShelves();
    return box.size().y > all.high - all.low ? Range{box.min.y, box.max.y} : all;
}

void Rows::endBefore(Range& room, const Box3& obstacle, const Pile& pile)
{
    if (obstacle.center().y > pile.middle())
        room.high = std::min(room.high, obstacle.min.y);
    else
        room.low = std::max(room.low, obstacle.max.y);
}

Range Rows::roomFor(const Pile& pile) const
{
    Range room = rowOf(pile);
    if (holdsProducts(*pile.lowest().getObject()) && findShelf(pile.lowest().getHookParent()))
        for (const Box3& product : fixed_)
            if (isBeside(product, pile.lowestBox()))
                endBefore(room, product, pile);
    return room;
}

Range Rows::roomToGive(const Pile& pile) const
{
    Range room = roomFor(pile);
    const Shelf* const below = findShelf(pile.lowest().getHookParent());
    for (const Shelf& shelf : shelves_)
        if (below && &shelf != below && !shelf.joins(*below) && pile.isBeside(shelf.box) &&
            !pile.overlaps(shelf.box))
            endBefore(room, shelf.box, pile);
    return room;
}

void Rows::hangOnShelfBelow(const Pile& pile) const
{
    pile.visitLowest([&](SO& item) {
        const Shelf* const shelf = findShelf(item.getHookParent());
        const float middle = pile.middleOf(item);
        if (!shelf || shelf->holds(middle))
            return;
        for (const Shelf& next : shelves_)
            if (next.joins(*shelf) && next.holds(middle) && hookTo(item, *next.instance))
                return;
    });
}

bool Rows::hasFixedProductIn(const Pile& pile) const
{
    return std::any_of(fixed_.begin(), fixed_.end(), [&](const Box3& box) { return pile.overlaps(box); });
}

float Rows::growthOf(const Pile& pile) const
{
    const SO& lowest = pile.lowest();
    const Shelf* const below = findShelf(lowest.getHookParent());
    const bool isPegged = getMount(*lowest.getObject()) == Mount::OnPegs;
    float growth = 0;
    const auto growInto = [&](const SO& board) {
        if (isPegged && isShelf(*board.getObject()) && collide(lowest, board))
            growth = std::max(growth, pile.lowestBox().max.x - outlook_.boxOf(board).min.x);
    };
    for (const Shelf& shelf : shelves_) {
        if (&shelf == below || (below && shelf.joins(*below)))
            continue;
        growth = std::max(growth, pile.growthThrough(shelf.box));
        growInto(*shelf.instance);
    }
    for (const SO* const shelf : turnedShelves_)
        growInto(*shelf);
    return growth;
}

const Rows::Shelf* Rows::findShelf(const SO* instance) const
{
    const auto found = std::find_if(shelves_.begin(), shelves_.end(),
                                    [&](const Shelf& shelf) { return shelf.instance == instance; });
    return found == shelves_.end() ? nullptr : &*found;
}

Range Rows::rowOf(const Shelf& shelf) const
{
    if (shelf.row) // a row may hold thousands, and has hundreds of shelves
        return *shelf.row;
    Range row{shelf.box.min.y, shelf.box.max.y};
    for (bool hasGrown = true; std::exchange(hasGrown, false);) {
        for (const Shelf& next : shelves_) {
            const Range grown = merged(row, {next.box.min.y, next.box.max.y});
            if ((grown.low == row.low && grown.high == row.high) || !next.joins(shelf) ||
                next.box.min.y > row.high + LargestStep || next.box.max.y < row.low - LargestStep)
                continue;
            row = grown;
            hasGrown = true;
        }
    }
    shelf.row = row;
    return row;
}

// Tools may stand anywhere along the planogram.
Range Rows::lengthOfShelves() const
{
    Box3 all;
    for (const SO& instance : planogram_.getSOs())
        if (instance.getObject() && isShelf(*instance.getObject()) && outlook_.isSharedBy(instance))
            all.merge(outlook_.boxOf(instance));
    return {all.min.y, all.max.y};
}

} // namespace qorin
