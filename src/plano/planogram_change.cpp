#include "plano/planogram_change.h"

#include "core/attempt.h"
#include "plano/bays.h"
#include "plano/clashes.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/outlook.h"
#include "plano/seating.h"
#include "plano/working_sets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <unordered_set>
#include <utility>

namespace qorin {

namespace {

// Each once, after the one that it hangs on.
WorkSOs withAllOn(const std::vector<SO*>& parts)
{
    const std::unordered_set<const SO*> known(parts.begin(), parts.end());
    WorkSOs all;
    for (SO* const part : parts) {
        const SO* below = part->getHookParent();
        while (below && !known.contains(below))
            below = below->getHookParent();
        if (!below)
            for (SO* const item : withHookedItems(*part))
                all.push_back(item);
    }
    return all;
}

// Frozen means for the user's hand, and not for the shelf on which something stands.
class ThawAll {
public:
    explicit ThawAll(const std::vector<SO*>& instances)
    {
        for (SO* const instance : instances)
            if (instance->isFrozen())
                thawed_.emplace_back(*instance);
    }

private:
    std::deque<SO::Thaw> thawed_;
};

// Neither settled nor taken back yet.
std::vector<PlanogramChange*>& changesUnderWay()
{
    static std::vector<PlanogramChange*>& changes = *new std::vector<PlanogramChange*>;
    return changes;
}

} // namespace

class PlanogramChange::Rule {
public:
    virtual ~Rule() = default;
    virtual bool settle(ItemPlaces& places, Who mayMove) = 0;
    virtual void makeRoom(ItemPlaces&) {}
};

class PlanogramChange::ItemRule final : public Rule {
public:
    explicit ItemRule(const std::vector<SO*>& items)
        : items_(items.begin(), items.end()),
          growths_(growthsOf(items))
    {
    }

    bool settle(ItemPlaces& places, Who mayMove) override
    {
        const std::vector<SO*> items = present(items_);
        const ThawAll thaw(withAllOn(items));
        if (std::all_of(items.begin(), items.end(),
                        [&](SO* item) { return seat(*item, Seating::MoveNobody); }))
            return true;
        noteOthers(places);
        // All hang before the first ones make others move.
        if (!std::all_of(items.begin(), items.end(),
                         [](SO* item) { return item->getHookParent() || hookToNearest(*item); }))
            return false;
        const std::vector<Vect3> wanted = placesOf(items);
        const auto rows = sortIntoRows(items);
        return std::all_of(rows.begin(), rows.end(),
                           [&](const std::vector<SO*>& row) { return seatRow(row); }) &&
               (mayMove == Who::All || areSame(wanted, placesOf(items)));
    }

    void makeRoom(ItemPlaces& places) override
    {
        const std::vector<SO*> items = present(items_);
        if (items.empty())
            return;
        noteOthers(places);
        seatTogether(items.front()->getHolder(), items, Seating::KeepItem);
    }

private:
    // A column may stand in several planograms.
    void noteOthers(ItemPlaces& places)
    {
        if (std::exchange(areOthersNoted_, true)) // each step of a drag asks
            return;
        const QorObject* last = nullptr;
        for (const SO* const item : present(items_))
            if (const QorObject* const planogram = &item->getHolder();
                std::exchange(last, planogram) != planogram)
                places.note(planogram->getSOsFromHighest());
    }

    bool seat(SO& item, Seating seating) const
    {
        return seatOnShelf(item.getHolder(), item, seating, growths_);
    }

    static float heightOfHook(const SO& item)
    {
        const HooksAssociation& hooks = *item.getAssociation();
        return (hooks.parentHook->getPosition() * hooks.parent->getMatrix()).z;
    }

    // Those that stand or hang at one height are one row.
    static std::vector<std::vector<SO*>> sortIntoRows(const std::vector<SO*>& items)
    {
        constexpr float LargestStep = 1;
        std::vector<std::vector<SO*>> rows;
        for (SO* const item : items) {
            const auto row = std::find_if(rows.begin(), rows.end(), [&](const std::vector<SO*>& others) {
                const SO& other = *others.front();
                return &other.getHolder() == &item->getHolder() &&
                       std::abs(heightOfHook(other) - heightOfHook(*item)) < LargestStep;
            });
            if (row == rows.end())
                rows.push_back({item});
            else
                row->push_back(item);
        }
        return rows;
    }

    static std::vector<Vect3> placesOf(const std::vector<SO*>& row)
    {
        std::vector<Vect3> places;
        for (const SO* const item : row)
            places.push_back(item->getAbsolutePosition());
        return places;
    }

    static bool areSame(const std::vector<Vect3>& before, const std::vector<Vect3>& after)
    {
        return std::equal(before.begin(), before.end(), after.begin(),
                          [](const Vect3& a, const Vect3& b) { return vectorsNear(a, b, TouchTolerance); });
    }

    // Side by side as they are or, where nobody has so much room, each for himself.
    bool seatRow(const std::vector<SO*>& row) const
    {
        return seatSideBySide(row) ||
               std::all_of(row.begin(), row.end(), [&](SO* item) { return seat(*item, Seating::MoveItem); });
    }

    bool seatSideBySide(const std::vector<SO*>& row) const
    {
        if (row.size() == 1)
            return false;
        QorObject& planogram = row.front()->getHolder();
        ItemPlaces before;
        before.note(planogram.getSOsFromHighest());
        const bool hasRoom = seatTogether(planogram, row, Seating::MoveItem, growths_);
        if (!hasRoom)
            before.putBack();
        return hasRoom;
    }

    const std::vector<NodeWatch<SO>> items_;
    const Growths growths_;
    bool areOthersNoted_ = false;
};

class PlanogramChange::BayRule final : public Rule {
public:
    explicit BayRule(QorObject& planogram, SO* inHand = nullptr, Footings footings = Footings::Kept,
                     PartsUntil known = PartsUntil::theEnd())
        : planogram_(&planogram),
          inHand_(inHand),
          inEachOther_(findBaysInEachOther(planogram, known)),
          overhang_(planogram, footings, known)
    {
    }

    bool settle(ItemPlaces& places, Who) override
    {
        const std::vector<SO*> all = planogram_->getSOsFromHighest();
        places.note(all);
        const ThawAll thaw(all);
        return lineUp();
    }

    bool lineUp() const
    {
        lineUpBays(*planogram_, inEachOther_, inHand_);
        return keepsAllOnShelves() && areKnown(findBaysInEachOther(*planogram_), inEachOther_);
    }

    bool keepsAllOnShelves() const { return overhang_.settle(*planogram_); }

private:
    const NodeWatch<QorObject> planogram_;
    const NodeWatch<SO> inHand_;
    const Clashes inEachOther_;
    const Overhang overhang_;
};

class PlanogramChange::NewBayRule final : public Rule {
public:
    explicit NewBayRule(QorObject& planogram) : planogram_(&planogram) {}

    bool settle(ItemPlaces& places, Who mayMove) override
    {
        if (SO* const bay = findOnlyOne()) {
            places.note({bay});
            if (joinRow(*bay, before_))
                return true;
        }
        return BayRule(*planogram_, nullptr, Footings::Kept, before_).settle(places, mayMove);
    }

private:
    // Null also when it has come with products.
    SO* findOnlyOne() const
    {
        SO* found = nullptr;
        for (SO* const part : before_.takeOthers(*planogram_)) {
            const QorObject* const object = part->getObject();
            if (object && (holdsProducts(*object) || (isBay(*object) && std::exchange(found, part))))
                return nullptr;
        }
        return found;
    }

    const NodeWatch<QorObject> planogram_;
    const PartsUntil before_ = PartsUntil::now();
};

// For what has changed before. Mostly nobody has to move for that.
class PlanogramChange::UnsettledRule final : public Rule {
public:
    explicit UnsettledRule(QorObject& planogram) : planogram_(&planogram) {}

    bool settle(ItemPlaces& places, Who mayMove) override
    {
        return (areLinedUp(*planogram_) && Overhang::carriesAll(*planogram_)) ||
               BayRule(*planogram_, nullptr, Footings::Lost).settle(places, mayMove);
    }

private:
    const NodeWatch<QorObject> planogram_;
};

class PlanogramChange::ShelfRule final : public Rule {
public:
    explicit ShelfRule(SO& shelf)
        : shelf_(&shelf),
          room_(roomOfBay(shelf)),
          orientation_(shelf.getOrientation()),
          bays_(shelf.getHolder()),
          growths_(growthsOf(shelf.getHookedInstances()))
    {
        // A new one has no place yet.
        if (shelf.getHookParent())
            clashes_ = findClashes(shelf);
        for (SO* const item : shelf.getHookedInstances())
            items_.emplace_back(item);
    }

    bool settle(ItemPlaces& places, Who) override
    {
        const std::vector<SO*> all = shelf_->getHolder().getSOsFromHighest();
        places.note(all);
        const ThawAll thaw(all);
        takeItemsAgain();
        if (!(takesSameRoom() ? bays_.keepsAllOnShelves() : bays_.lineUp()))
            return false;
        Clashes clashes = findClashes(*shelf_);
        if (shelf_->getOrientation() != orientation_)
            forgiveTilt(clashes);
        forgiveReach(clashes, clashes_);
        return areKnown(clashes, clashes_) && growsNoFurther();
    }

private:
    // Somebody may stand over a board now that his pile only had behind it.
    bool growsNoFurther() const
    {
        return std::ranges::all_of(growthsOf(present(items_)), [&](const auto& pile) {
            const auto before = growths_.find(pile.first);
            return pile.second < (before == growths_.end() ? 0 : before->second) + TouchTolerance;
        });
    }

    // Along the row for a bay that stands there, and all around for one that stands free.
    static Box3 roomOfBay(const SO& shelf)
    {
        const SO* const bay = shelf.getHookParent();
        if (!bay)
            return {{}, {}};
        Box3 room = computeBayBox(*bay);
        room.min.z = room.max.z = 0;
        if (!standsFree(*bay))
            room.min.x = room.max.x = 0;
        return room;
    }

    // The next bays make room for a shelf that reaches farther than its own one, and come back.
    bool takesSameRoom() const
    {
        const Box3 room = roomOfBay(*shelf_);
        return vectorsNear(room.min, room_.min, TouchTolerance) &&
               vectorsNear(room.max, room_.max, TouchTolerance);
    }

    // A shelf that was built anew has let go of them.
    void takeItemsAgain()
    {
        for (SO* const item : present(items_)) {
            if (item->getHookParent() || !hookTo(*item, *shelf_))
                continue;
            for (const SO* const part : withHookedItems(*item))
                if (part->getObject() && isColumn(*part->getObject()))
                    fillColumn(*part->getObject());
        }
    }

    const NodeWatch<SO> shelf_;
    const Box3 room_;
    const Vect3 orientation_;
    const BayRule bays_;
    const Growths growths_;
    Clashes clashes_;
    std::vector<NodeWatch<SO>> items_;
};

std::unique_ptr<PlanogramChange::Rule> PlanogramChange::makeRule(const std::vector<SO*>& parts) const
{
    if (parts_.empty() && planogram_)
        switch (footings_) {
        case Footings::Kept:
            return std::make_unique<NewBayRule>(*planogram_);
        case Footings::Lost:
            return std::make_unique<UnsettledRule>(*planogram_);
        case Footings::ChosenAnew:
            return std::make_unique<BayRule>(*planogram_, nullptr, footings_);
        }
    const QorObject* const first = parts.empty() ? nullptr : parts.front()->getObject();
    switch (first ? roleOf(*first) : ElementRole::None) {
    case ElementRole::Shelf:
        return std::make_unique<ShelfRule>(*parts.front());
    case ElementRole::Bay:
        return std::make_unique<BayRule>(*planogram_, parts.front());
    default:
        return std::make_unique<ItemRule>(parts);
    }
}

PlanogramChange::PlanogramChange(QorObject* planogram, const std::vector<SO*>& parts, Footings footings)
    : planogram_(planogram),
      parts_(parts.begin(), parts.end()),
      footings_(footings)
{
    visitOthersUnderWay([](PlanogramChange& drag) { drag.beginStep(); });
    lookAround();
    changesUnderWay().push_back(this);
}

PlanogramChange::PlanogramChange(SO& part) : PlanogramChange(std::vector{&part}) {}
PlanogramChange::PlanogramChange(const std::vector<SO*>& items)
    : PlanogramChange(items.empty() ? nullptr : &items.front()->getHolder(), items, Footings::Kept)
{
}
PlanogramChange::PlanogramChange(QorObject& planogram) : PlanogramChange(&planogram, {}, Footings::Kept) {}

PlanogramChange::~PlanogramChange()
{
    attempt("A change of a planogram", [this] {
        takeBack();
        visitOthersUnderWay([](PlanogramChange& drag) { drag.lookAround(); });
    });
}

template <class Visit>
void PlanogramChange::visitOthersUnderWay(Visit visit) const
{
    for (PlanogramChange* const other : changesUnderWay())
        if (other != this && planogram_ && other->planogram_ &&
            planogram_->getUniverse() == other->planogram_->getUniverse())
            visit(*other);
}

void PlanogramChange::lookAround()
{
    const std::vector<SO*> parts = present(parts_);
    if (parts.empty() && !parts_.empty()) // the host has deleted them: nothing is left to be changed
        return;
    places_ = ItemPlaces(parts, withAllOn(parts));
    looks_ = {};
    looks_.note(parts);
    rule_ = makeRule(parts);
}

bool PlanogramChange::settle() { return settle(Who::All); }
bool PlanogramChange::settleInPlace() { return settle(Who::Neighbours); }

bool PlanogramChange::settle(Who mayMove)
{
    places_.resume();
    if (!rule_->settle(places_, mayMove)) {
        takeBack();
        return false;
    }
    std::erase(changesUnderWay(), this);
    looks_.keepChange();
    tidy();
    return true;
}

void PlanogramChange::takeBack()
{
    if (std::erase(changesUnderWay(), this) == 0)
        return;
    looks_.putBack();
    places_.putBack(); // some may hang on what is new
    for (SO* const part : added_)
        if (part) // else it hung on the one before
            destroySOTree(*part);
}

void PlanogramChange::beginStep() { places_.putBack(); }
void PlanogramChange::endStep() { places_.pause(); }
void PlanogramChange::makeRoom() { rule_->makeRoom(places_); }

bool PlanogramChange::lineUp(QorObject& planogram)
{
    constexpr std::array Ways{Footings::Lost, Footings::ChosenAnew, Footings::Kept};
    return std::ranges::any_of(
        Ways, [&](Footings footings) { return PlanogramChange(&planogram, {}, footings).settle(); });
}

} // namespace qorin
