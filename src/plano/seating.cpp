#include "plano/seating.h"

#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/rows.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"

#include <map>
#include <optional>
#include <unordered_set>

namespace qorin {

namespace {

bool isFixed(const SO& item) { return item.isFrozen() || getNumber(*item.getObject(), "flags") & 1; }
bool isItem(const SO* instance)
{
    return instance && instance->getObject() && isPlanoItem(*instance->getObject());
}

// Who carries them all. Null when he is fixed, or one of those between.
SO* lowestOfMovable(SO& item)
{
    SO* lowest = &item;
    for (SO* part = &item; isItem(part); part = part->getHookParent()) {
        if (isFixed(*part))
            return nullptr;
        lowest = part;
    }
    return lowest;
}

SO& lowestBelow(SO& item)
{
    SO* lowest = &item;
    while (isItem(lowest->getHookParent()) && !isFixed(*lowest->getHookParent()))
        lowest = lowest->getHookParent();
    return *lowest;
}

// An item on its shelf, and all who may have to make room for it.
class Seat {
public:
    // Things are only pushed sideways. So whoever is neither as high as the item, nor as somebody who is,
    // will never be in the way, and is not even asked what he is.
    Seat(const QorObject& planogram, std::span<SO* const> items, Seating seating, const Growths& before)
        : outlook_(*items.front()),
          items_(items),
          item_(*items.front(), outlook_, items.subspan(1)),
          rows_(planogram, outlook_),
          growthsBefore_(before),
          isTester_(kindOf(*items.front()->getObject()) == ElementKind::TesterStub),
          isInHand_(seating == Seating::KeepItem)
    {
        if (!isInHand_) // on a tilted shelf, those behind stand higher or lower
            item_.fillColumns();
        constexpr float Margin = 2; // shelves of one row may differ by less
        std::vector<std::pair<SO*, Range>> others;
        for (const PlacedInstance& placed : planogram.getPlacedInstances())
            others.emplace_back(placed.instance, heightsOf(placed));
        Range heights = item_.heights();
        const auto isBeside = [&](const std::pair<SO*, Range>& other) {
            if (other.second.low > heights.high + Margin || other.second.high < heights.low - Margin)
                return false;
            if (const Pile* const pile = take(*other.first))
                heights = merged(heights, pile->heights());
            return true;
        };
        while (std::erase_if(others, isBeside) > 0) {
        }
    }

    void makeRoom()
    {
        push(ToRight);
        push(ToLeft);
    }

    // Only those who share a row can keep their distances in it.
    bool isInOneRow() const
    {
        const Range room = rows_.roomFor(Pile(item_.lowest(), outlook_));
        bool isOne = true;
        item_.visitLowest([&](SO& item) {
            const Range own = rows_.roomFor(Pile(item, outlook_));
            isOne = isOne && outlook_.isSharedBy(item) && own.low == room.low && own.high == room.high;
        });
        return isOne;
    }

    bool takePlace()
    {
        const Range room = rows_.roomFor(item_);
        const Box3& box = item_.lowestBox();
        if (box.size().y > room.high - room.low + TouchTolerance)
            return false;
        item_.move(std::max(0.0f, room.low - box.min.y));
        item_.move(std::min(0.0f, room.high - item_.lowestBox().max.y));
        // Those on the right may have been driven back into the item. What it then lacks on the left has to
        // come from the right again, or is not there.
        item_.move(-push(ToRight));
        const float lacking = std::max(push(ToLeft), room.low - item_.lowestBox().min.y);
        if (lacking > 0) {
            item_.move(lacking);
            if (push(ToRight) > TouchTolerance || item_.lowestBox().max.y > room.high + TouchTolerance)
                return false;
        }
        rows_.hangOnShelfBelow(item_);
        item_.fillColumns();
        for (Neighbour& neighbour : neighbours_)
            if (neighbour.hasMoved)
                neighbour.pile.fillColumns();
        return isFree(item_) && keepsOrder() &&
               std::all_of(items_.begin(), items_.end(), [&](SO* item) { return growsNoFurther(*item); }) &&
               std::all_of(neighbours_.begin(), neighbours_.end(), [&](const Neighbour& other) {
                   return !other.hasMoved || (other.isInRoom() && isFree(other.pile) &&
                                              growsNoFurther(other.pile, other.growthBefore));
               });
    }

private:
    struct Neighbour {
        Neighbour(SO& lowest, const Outlook& outlook, float item)
            : pile(lowest, outlook),
              start(pile.middle()),
              side(start < item ? ToLeft : ToRight)
        {
        }
        // Where a row is too full, those who come back from its end go too far.
        bool isInRoom() const
        {
            return !room || (excessTo(ToLeft) < TouchTolerance && excessTo(ToRight) < TouchTolerance);
        }
        float excessTo(Side end) const
        {
            const Box3& box = pile.lowestBox();
            return end == ToRight ? box.max.y - room->high : room->low - box.min.y;
        }
        Pile pile;
        float start;
        Side side;                      // of where the user wants the item
        std::optional<Range> row, room; // known once it is in somebody's way
        float excess = 0;               // how far it was pushed over its room
        bool isInTheWay = false, isPushed = false, hasMoved = false;
        float growthBefore = 0; // through boards
    };

    static Range heightsOf(const PlacedInstance& placed)
    {
        const Box3& box = placed.object->getBox();
        if (placed.isOnlyMoved)
            return {placed.matrix.origin.z + box.min.z, placed.matrix.origin.z + box.max.z};
        const Box3 turned = box.transformed(placed.matrix);
        return {turned.min.z, turned.max.z};
    }

    // Answers the neighbour that it may have to push.
    const Pile* take(SO& instance)
    {
        const ElementEntry& part = instance.getObject()->getElement();
        if (part.role == ElementRole::Shelf)
            rows_.addShelf(instance);
        if (part.role != ElementRole::Bay && part.role != ElementRole::Item)
            return nullptr;
        if (!outlook_.isSharedBy(instance)) {
            if (part.kind == ElementKind::Column && !isSeated(instance))
                strangers_.push_back(&instance);
            return nullptr;
        }
        if (part.role == ElementRole::Bay)
            rows_.addBack(instance);
        else if (isTester_ && part.kind != ElementKind::TesterStub)
            return nullptr; // they stand in front of the products
        else if (SO* const lowest = lowestOfMovable(instance))
            return takeNeighbour(instance, *lowest);
        else if (holdsProducts(*instance.getObject()))
            rows_.addFixedProduct(instance);
        return nullptr;
    }

    bool isSeated(const SO& instance) const
    {
        return std::any_of(items_.begin(), items_.end(),
                           [&](const SO* own) { return instance.hangsOn(*own); });
    }

    const Pile* takeNeighbour(SO& instance, SO& lowest)
    {
        const bool isAlone = &lowest == &instance && instance.getHookedInstances().empty();
        if (isSeated(instance) || isSeated(lowest) || (isInHand_ && isInHand(lowest)) ||
            (!isAlone && !takenPiles_.insert(&lowest).second))
            return nullptr;
        neighbours_.emplace_back(lowest, outlook_, item_.middle());
        return &neighbours_.back().pile;
    }

    // Whatever stands in the way of the item goes to one side, and whatever is in the way of that. Answers
    // how far they had to come back, since their row ends there.
    float push(Side side)
    {
        for (Neighbour& neighbour : neighbours_)
            neighbour.isInTheWay = neighbour.isPushed = false;
        findThoseInTheWayOf(item_, {});
        std::vector<Neighbour*> pushed;
        while (Neighbour* const next = findNext(side)) {
            if (!next->hasMoved)
                next->growthBefore = rows_.growthOf(next->pile);
            next->pile.moveBeside(item_, side);
            for (const Neighbour* const before : pushed)
                next->pile.moveBeside(before->pile, side);
            next->excess = std::max(0.0f, next->excessTo(side));
            next->pile.move(-static_cast<float>(side) * next->excess);
            next->isPushed = next->hasMoved = true;
            pushed.push_back(next);
            findThoseInTheWayOf(next->pile, next->room);
        }
        return keepInRows(pushed, side);
    }

    // What was pushed over the end of its row will come back: nobody beyond has to make room for it.
    void findThoseInTheWayOf(const Pile& pile, const std::optional<Range>& room)
    {
        for (Neighbour& neighbour : neighbours_) {
            if (neighbour.isInTheWay || !neighbour.pile.overlaps(pile))
                continue;
            if (!neighbour.room) {
                neighbour.row = rows_.rowOf(neighbour.pile);
                neighbour.room = rows_.roomToGive(neighbour.pile);
            }
            neighbour.isInTheWay =
                !room || (neighbour.room->low < room->high && neighbour.room->high > room->low);
        }
    }

    // Those in between come back with whoever had no room at the end.
    float keepInRows(const std::vector<Neighbour*>& pushed, Side side)
    {
        std::map<std::pair<float, float>, float> excesses; // of each row
        float most = 0;
        for (auto next = pushed.rbegin(); next != pushed.rend(); ++next) {
            Neighbour& neighbour = **next;
            float& excess = excesses[{neighbour.row->low, neighbour.row->high}];
            excess = std::max(excess, neighbour.excess);
            most = std::max(most, excess);
            neighbour.pile.move(static_cast<float>(side) * (neighbour.excess - excess));
            rows_.hangOnShelfBelow(neighbour.pile);
        }
        return most;
    }

    Neighbour* findNext(Side side)
    {
        Neighbour* nearest = nullptr;
        const auto isNearer = [side](const Neighbour& a, const Neighbour& b) {
            return side == ToRight ? a.pile.middle() < b.pile.middle() : a.pile.middle() > b.pile.middle();
        };
        for (Neighbour& neighbour : neighbours_)
            if (neighbour.isInTheWay && !neighbour.isPushed && neighbour.side == side &&
                (!nearest || isNearer(neighbour, *nearest)))
                nearest = &neighbour;
        return nearest;
    }

    bool growsNoFurther(const Pile& pile, float before) const
    {
        return rows_.growthOf(pile) < before + TouchTolerance;
    }

    bool growsNoFurther(SO& item) const
    {
        const auto before = growthsBefore_.find(&item);
        return growsNoFurther(Pile(item, outlook_), before == growthsBefore_.end() ? 0 : before->second);
    }

    // Several items leave gaps between them, into which their neighbours could jump over each other.
    bool keepsOrder() const
    {
        return std::all_of(neighbours_.begin(), neighbours_.end(), [&](const Neighbour& moved) {
            return !moved.hasMoved ||
                   std::all_of(neighbours_.begin(), neighbours_.end(), [&](const Neighbour& other) {
                       return (moved.start < other.start) == (moved.pile.middle() < other.pile.middle()) ||
                              !moved.pile.isBeside(other.pile.lowestBox());
                   });
        });
    }

    bool isFree(const Pile& pile) const
    {
        return !rows_.hasFixedProductIn(pile) && (&pile == &item_ || !pile.overlaps(item_)) &&
               std::none_of(strangers_.begin(), strangers_.end(),
                            [&](const SO* other) { return pile.standsIn(*other); }) &&
               std::none_of(neighbours_.begin(), neighbours_.end(), [&](const Neighbour& other) {
                   return &other.pile != &pile && other.pile.overlaps(pile);
               });
    }

    const Outlook outlook_;
    const std::span<SO* const> items_;
    Pile item_;
    Rows rows_;
    const Growths& growthsBefore_;
    const bool isTester_, isInHand_;
    std::vector<Neighbour> neighbours_;
    std::vector<const SO*> strangers_;         // products of bays turned otherwise: nobody pushes them
    std::unordered_set<const SO*> takenPiles_; // the lowest of those neighbours that carry others
};

// Whether an item stands within its shelf, and in nobody's way. False where that takes a closer look, as for
// one that carries others, which may be too many for their place.
bool standsFreely(const QorObject& planogram, SO& item)
{
    const SO* const shelf = item.getHookParent();
    const Outlook outlook(item);
    if (!shelf || !shelf->getObject() || !carriesItems(*shelf->getObject()) ||
        !holdsProducts(*item.getObject()) || !item.getHookedInstances().empty() || !outlook.isStraight() ||
        !outlook.isSharedBy(*shelf))
        return false;
    Pile pile(item, outlook);
    pile.fillColumns();
    const Box3 &own = pile.lowestBox(), board = shelf->getBox();
    if (own.min.y < board.min.y || own.max.y > board.max.y || own.min.z > board.max.z + TouchTolerance)
        return false;
    bool isFree = true;
    planogram.visitInstanceGroups([&](const Box3& around, std::span<const PlacedInstance> others) {
        if (!isFree || !pile.overlaps(around))
            return;
        isFree = std::none_of(others.begin(), others.end(), [&](const PlacedInstance& other) {
            const Box3 box = other.object->getBox().transformed(other.matrix);
            return pile.overlaps(box) && other.instance != shelf && other.instance != &item &&
                   isPutIntoBay(*other.object);
        });
    });
    return isFree;
}

// With all that stands on them: from several shelves, some may have come to stand on others.
bool areApart(const std::vector<SO*>& items)
{
    WorkSOs taken;
    for (SO* const item : items) {
        WorkSOs pile = withHookedItems(*item);
        std::erase_if(pile, [](const SO* part) { return !part->getObject(); });
        for (const SO* const part : pile)
            if (std::any_of(taken.begin(), taken.end(),
                            [&](const SO* other) { return collide(*part, *other); }))
                return false;
        taken.insert(taken.end(), pile.begin(), pile.end());
    }
    return true;
}

WorkSOs shelvesIn(const QorObject& planogram)
{
    WorkSOs shelves;
    for (SO& instance : planogram.getSOs())
        if (instance.getObject() && isShelf(*instance.getObject()))
            shelves.push_back(&instance);
    return shelves;
}

} // namespace

Growths growthsOf(const std::vector<SO*>& items)
{
    WorkSOs piles;
    for (SO* const item : items) {
        SO& lowest = lowestBelow(*item);
        // What hangs on nothing has no place yet that it could keep.
        if (lowest.getHookParent() &&
            (!lowest.getHookedInstances().empty() || getMount(*lowest.getObject()) == Mount::OnPegs))
            piles.push_back(&lowest);
    }
    // Mostly there is none. A column may stand in several planograms.
    std::map<const QorObject*, WorkSOs> shelves;
    Growths growths;
    for (SO* const lowest : piles) {
        const QorObject& planogram = lowest->getHolder();
        const auto [known, isNew] = shelves.try_emplace(&planogram);
        if (isNew)
            known->second = shelvesIn(planogram);
        const Outlook outlook(*lowest);
        Rows rows(planogram, outlook);
        for (SO* const shelf : known->second)
            rows.addShelf(*shelf);
        growths[lowest] = rows.growthOf(Pile(*lowest, outlook));
    }
    return growths;
}

bool seatOnShelf(QorObject& planogram, SO& item, Seating seating, const Growths& before)
{
    return seatTogether(planogram, {&item}, seating, before);
}

bool seatTogether(QorObject& planogram, const std::vector<SO*>& items, Seating seating, const Growths& before)
{
    std::vector<SO*> lowest;
    for (SO* item : items) {
        if (!item->getObject())
            continue;
        if (seating != Seating::KeepItem && !item->getHookParent() && !hookToNearest(*item))
            return false;
        if (isFixed(*item))
            continue;
        applyWidthFlag(*item);
        if (seating != Seating::KeepItem)
            item = &lowestBelow(*item);
        if (std::find(lowest.begin(), lowest.end(), item) == lowest.end())
            lowest.push_back(item);
    }
    if (lowest.empty() ||
        (seating != Seating::KeepItem && lowest.size() == 1 && standsFreely(planogram, *lowest.front())))
        return true;
    if (seating == Seating::MoveNobody)
        return false;
    Seat seat(planogram, lowest, seating, before);
    if (seating == Seating::MoveItem)
        return areApart(lowest) && seat.isInOneRow() && seat.takePlace();
    seat.makeRoom();
    return true;
}

} // namespace qorin
