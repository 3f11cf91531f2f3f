#include "plano/seating.h"

#include "objects/snapping.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <span>
#include <unordered_set>

namespace qorin {

namespace {

// Products that touch, or share less than this, leave each other alone.
constexpr float Tolerance = 0.25f;

enum Side { ToLeft = -1, ToRight = 1 };

// Thousands are asked for each step of a drag, so the text is looked up once.
enum class Kind { Other, Shelf, BayBack, Column, Tester, Tool };
Kind kindOf(const SO* instance)
{
    const QorObject* const object = instance ? instance->getObject() : nullptr;
    const Str type = object ? object->getUserDataValue("type") : Str();
    return type == "ProductColumn"                ? Kind::Column
           : type == "shelf" || type == "BayBase" ? Kind::Shelf
           : type == "TesterStub"                 ? Kind::Tester
           : type == "ToolStub" || type == "tool" ? Kind::Tool
           : type == "BayBack"                    ? Kind::BayBack
                                                  : Kind::Other;
}
bool isItem(Kind kind) { return kind == Kind::Column || kind == Kind::Tester || kind == Kind::Tool; }
bool isProduct(Kind kind) { return kind == Kind::Column || kind == Kind::Tester; }

bool isFixed(const QorObject& object) { return getNumber(object, "flags") & 1; }
bool isMovable(const SO* instance) { return isItem(kindOf(instance)) && !isFixed(*instance->getObject()); }

// What is selected is in the user's hand, with all that hangs on it.
bool isInHand(const SO& instance)
{
    const SO* holder = &instance;
    while (holder && !holder->isSelected())
        holder = holder->getHookParent();
    return holder;
}

// How somebody stands who looks at an item: its bay may be turned.
class Outlook {
public:
    explicit Outlook(const SO& item) : forward_(forwardOf(item))
    {
        if (forward_ != Vect3{1, 0, 0})
            fromScene_.linear = transposed({forward_, toRight(), {0, 0, 1}});
    }

    bool isSharedBy(const SO& other) const { return vectorsNear(forwardOf(other), forward_, 0.01f); }
    Box3 boxOf(const SO& instance) const
    {
        return instance.getObject()->getBox().transformed(instance.getMatrix() * fromScene_);
    }
    Vect3 toRight() const { return {-forward_.y, forward_.x, 0}; }

private:
    static Vect3 forwardOf(const SO& instance)
    {
        const Vect3& depth = instance.getMatrix().linear.x;
        const float extent = std::hypot(depth.x, depth.y);
        return std::abs(depth.y) > 1e-6f * extent ? Vect3{depth.x / extent, depth.y / extent, 0}
                                                  : Vect3{depth.x < 0 ? -1.0f : 1.0f, 0, 0};
    }

    const Vect3 forward_;
    Mat4 fromScene_;
};

// As they stand, and not as their boxes along the axes of the scene do.
bool standInEachOther(const SO& a, const SO& b)
{
    const auto overlapSeenFrom = [&](const SO& viewer) {
        const Outlook outlook(viewer);
        return outlook.boxOf(a).overlaps(outlook.boxOf(b), Tolerance);
    };
    return overlapSeenFrom(a) && overlapSeenFrom(b);
}

Range merged(const Range& a, const Range& b) { return {std::min(a.low, b.low), std::max(a.high, b.high)}; }

// An item with all that stands on it, and companions with theirs: they move as one.
class Pile {
public:
    Pile(SO& lowest, const Outlook& outlook, std::span<SO* const> companions = {})
        : lowest_(&lowest),
          companions_(companions),
          outlook_(&outlook)
    {
        measure();
    }

    SO& lowest() const { return *lowest_; }
    const Box3& lowestBox() const { return lowestBox_; } // with those of the companions
    float middle() const { return lowestBox().centre().y; }
    Range heights() const
    {
        Range heights{lowestBox().min.z, lowestBox().max.z};
        for (const Box3& box : boxes_)
            heights = merged(heights, {box.min.z, box.max.z});
        return heights;
    }

    bool overlaps(const Box3& box) const
    {
        return std::any_of(boxes_.begin(), boxes_.end(),
                           [&](const Box3& own) { return own.overlaps(box, Tolerance); });
    }
    bool overlaps(const Pile& other) const
    {
        return std::any_of(boxes_.begin(), boxes_.end(),
                           [&](const Box3& own) { return other.overlaps(own); });
    }

    // For one that looks elsewhere.
    bool standsIn(const SO& other) const
    {
        bool doesStand = false;
        visitLowest([&](SO& item) {
            for (const SO* const part : withHookedItems(item))
                doesStand |= part->getObject() && standInEachOther(*part, other);
        });
        return doesStand;
    }

    void move(float way)
    {
        if (way == 0)
            return;
        visitLowest([&](SO& item) {
            setPositionAt(item, item.getAbsolutePosition() + outlook_->toRight() * way, false);
        });
        measure();
    }

    template <class Visit>
    void visitLowest(Visit visit) const
    {
        visit(*lowest_);
        for (SO* const companion : companions_)
            visit(*companion);
    }
    float middleOf(const SO& item) const { return outlook_->boxOf(item).centre().y; }

    // On another shelf there is room for more products behind each other, or for less.
    void fillColumns()
    {
        visitLowest([](SO& item) {
            for (const SO* const part : withHookedItems(item))
                if (part->getObject() && hasType(*part->getObject(), "ProductColumn"))
                    fillColumn(*part->getObject());
        });
        measure();
    }

    // Until it touches the other one.
    void moveBeside(const Pile& other, Side side)
    {
        float way = 0;
        for (bool isFree = false; !std::exchange(isFree, true);) {
            for (const Box3& own : boxes_) {
                for (const Box3& box : other.boxes_) {
                    const Vect3 moved{0, way, 0};
                    if (!Box3{own.min + moved, own.max + moved}.overlaps(box, Tolerance))
                        continue;
                    way = side == ToRight ? box.max.y - own.min.y : box.min.y - own.max.y;
                    isFree = false;
                }
            }
        }
        move(way);
    }

private:
    void measure()
    {
        boxes_.clear();
        lowestBox_ = {};
        visitLowest([&](SO& item) {
            const Box3 box = outlook_->boxOf(item);
            lowestBox_.merge(box);
            boxes_.push_back(box);
            if (item.getHookedInstances().empty()) // as nearly all
                return;
            for (const SO* const part : withHookedItems(item))
                if (part != &item && part->getObject())
                    boxes_.push_back(outlook_->boxOf(*part));
        });
    }

    SO* lowest_;
    std::span<SO* const> companions_;
    const Outlook* outlook_;
    std::vector<Box3> boxes_;
    Box3 lowestBox_;
};

struct Shelf {
    SO* instance;
    Box3 box;
    bool isLimited; // in how many products it takes
};

// Where things can be along the shelves, and on pegs along the backs of the bays.
class Rows {
public:
    Rows(const QorObject& planogram, const Outlook& outlook) : planogram_(planogram), outlook_(outlook) {}

    void addShelf(SO& shelf, const Box3& box)
    {
        shelves_.push_back({&shelf, box, maxFacings(shelf).has_value()});
    }
    void addBack(SO& bay, const Box3& box) { shelves_.push_back({&bay, box, false}); }
    void addFixedProduct(const Box3& box) { fixed_.push_back(box); }

    Range roomFor(const Pile& pile) const
    {
        const Box3& box = pile.lowestBox();
        const Shelf* const shelf = findShelf(pile.lowest().getHookParent());
        if (!shelf || !isProduct(kindOf(&pile.lowest()))) {
            const Range all = lengthOfShelves();
            return box.height() > all.high - all.low ? Range{box.min.y, box.max.y} : all;
        }
        Range room = rowOf(*shelf);
        for (const Box3& product : fixed_) {
            if (!isBeside(product, box))
                continue;
            if (product.centre().y > pile.middle())
                room.high = std::min(room.high, product.min.y);
            else
                room.low = std::max(room.low, product.max.y);
        }
        return room;
    }

    // Whoever was pushed over the end of his shelf stands on the next one of the row.
    void hangOnShelfBelow(const Pile& pile) const
    {
        pile.visitLowest([&](SO& item) {
            const Shelf* const shelf = findShelf(item.getHookParent());
            const float middle = pile.middleOf(item);
            if (!shelf || holds(*shelf, middle))
                return;
            for (const Shelf& next : shelves_)
                if (joins(next, *shelf) && holds(next, middle) && hookTo(item, *next.instance))
                    return;
        });
    }

    bool hasFixedProductIn(const Pile& pile) const
    {
        return std::any_of(fixed_.begin(), fixed_.end(), [&](const Box3& box) { return pile.overlaps(box); });
    }

private:
    static constexpr float LargestStep = 0.5f; // hardly seen

    static bool holds(const Shelf& shelf, float place)
    {
        return shelf.box.min.y <= place && place <= shelf.box.max.y;
    }

    static bool isBeside(const Box3& a, const Box3& b)
    {
        return a.max.x > b.min.x + Tolerance && b.max.x > a.min.x + Tolerance &&
               a.max.z > b.min.z + Tolerance && b.max.z > a.min.z + Tolerance;
    }

    // Whether they can be parts of one row.
    static bool joins(const Shelf& a, const Shelf& b)
    {
        return !a.isLimited && !b.isLimited && std::abs(a.box.max.z - b.box.max.z) < LargestStep &&
               a.box.max.x > b.box.min.x + LargestStep && b.box.max.x > a.box.min.x + LargestStep;
    }

    const Shelf* findShelf(const SO* instance) const
    {
        const auto found = std::find_if(shelves_.begin(), shelves_.end(),
                                        [&](const Shelf& shelf) { return shelf.instance == instance; });
        return found == shelves_.end() ? nullptr : &*found;
    }

    Range rowOf(const Shelf& shelf) const
    {
        Range row{shelf.box.min.y, shelf.box.max.y};
        for (bool hasGrown = true; std::exchange(hasGrown, false);) {
            for (const Shelf& next : shelves_) {
                const Range grown{std::min(row.low, next.box.min.y), std::max(row.high, next.box.max.y)};
                if ((grown.low == row.low && grown.high == row.high) || !joins(next, shelf) ||
                    next.box.min.y > row.high + LargestStep || next.box.max.y < row.low - LargestStep)
                    continue;
                row = grown;
                hasGrown = true;
            }
        }
        return row;
    }

    // Tools may stand anywhere along the planogram.
    Range lengthOfShelves() const
    {
        Box3 all;
        for (const SO& instance : planogram_.getSOs())
            if (kindOf(&instance) == Kind::Shelf && outlook_.isSharedBy(instance))
                all.merge(outlook_.boxOf(instance));
        return {all.min.y, all.max.y};
    }

    const QorObject& planogram_;
    const Outlook& outlook_;
    std::vector<Shelf> shelves_;
    std::vector<Box3> fixed_;
};

// An item on its shelf, and all who may have to make room for it.
class Seat {
public:
    // Things are only pushed sideways. So whoever is neither as high as the item, nor as somebody who is,
    // will never be in the way, and is not even asked what he is.
    Seat(const QorObject& planogram, std::span<SO* const> items, Seating seating)
        : outlook_(*items.front()),
          items_(items),
          item_(*items.front(), outlook_, items.subspan(1)),
          rows_(planogram, outlook_),
          isTester_(kindOf(items.front()) == Kind::Tester),
          isInHand_(seating == Seating::KeepItem)
    {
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
            isOne = isOne && own.low == room.low && own.high == room.high;
        });
        return isOne;
    }

    bool takePlace()
    {
        item_.fillColumns();
        const Range room = rows_.roomFor(item_);
        const Box3& box = item_.lowestBox();
        if (isProduct(kindOf(&item_.lowest())) && box.height() > room.high - room.low + Tolerance)
            return false;
        item_.move(std::max(0.0f, room.low - box.min.y));
        item_.move(std::min(0.0f, room.high - item_.lowestBox().max.y));
        // Those on the right may have been driven back into the item. What it then lacks on the left has to
        // come from the right again, or is not there.
        item_.move(-push(ToRight));
        const float lacking = std::max(push(ToLeft), room.low - item_.lowestBox().min.y);
        if (lacking > 0) {
            item_.move(lacking);
            if (push(ToRight) > Tolerance || item_.lowestBox().max.y > room.high + Tolerance)
                return false;
        }
        rows_.hangOnShelfBelow(item_);
        item_.fillColumns();
        for (Neighbour& neighbour : neighbours_)
            if (neighbour.hasMoved)
                neighbour.pile.fillColumns();
        return isFree(item_) &&
               std::all_of(neighbours_.begin(), neighbours_.end(),
                           [&](const Neighbour& other) { return !other.hasMoved || isFree(other.pile); });
    }

private:
    struct Neighbour {
        Neighbour(SO& lowest, const Outlook& outlook, float item)
            : pile(lowest, outlook),
              side(pile.middle() < item ? ToLeft : ToRight)
        {
        }
        Pile pile;
        Side side;                 // of where the user wants the item
        std::optional<Range> room; // known once it is in somebody's way
        bool isInTheWay = false, isPushed = false, hasMoved = false;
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
        const Kind kind = kindOf(&instance);
        if (kind == Kind::Other)
            return nullptr;
        if (!outlook_.isSharedBy(instance)) {
            if (kind == Kind::Column && !isSeated(instance))
                strangers_.push_back(&instance);
            return nullptr;
        }
        if (kind == Kind::Shelf)
            rows_.addShelf(instance, outlook_.boxOf(instance));
        else if (kind == Kind::BayBack)
            rows_.addBack(instance, outlook_.boxOf(instance));
        else if (isTester_ && kind != Kind::Tester)
            return nullptr; // they stand in front of the products
        else if (!isFixed(*instance.getObject()))
            return takeNeighbour(instance);
        else if (isProduct(kind))
            rows_.addFixedProduct(outlook_.boxOf(instance));
        return nullptr;
    }

    bool isSeated(const SO& instance) const
    {
        return std::any_of(items_.begin(), items_.end(),
                           [&](const SO* own) { return instance.hangsOn(*own); });
    }

    const Pile* takeNeighbour(SO& instance)
    {
        SO* lowest = &instance;
        while (isMovable(lowest->getHookParent()))
            lowest = lowest->getHookParent();
        const bool isAlone = lowest == &instance && instance.getHookedInstances().empty();
        if (isSeated(instance) || isSeated(*lowest) || (isInHand_ && isInHand(*lowest)) ||
            (!isAlone && !takenPiles_.insert(lowest).second))
            return nullptr;
        neighbours_.emplace_back(*lowest, outlook_, item_.middle());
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
            next->pile.moveBeside(item_, side);
            for (const Neighbour* const before : pushed)
                next->pile.moveBeside(before->pile, side);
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
            if (!neighbour.room)
                neighbour.room = rows_.roomFor(neighbour.pile);
            neighbour.isInTheWay =
                !room || (neighbour.room->low < room->high && neighbour.room->high > room->low);
        }
    }

    float keepInRows(const std::vector<Neighbour*>& pushed, Side side)
    {
        std::map<std::pair<float, float>, float> excesses; // of each row
        const auto excessOf = [&](const Neighbour& neighbour) -> float& {
            return excesses[{neighbour.room->low, neighbour.room->high}];
        };
        float most = 0;
        for (const Neighbour* const neighbour : pushed) {
            const Box3& box = neighbour->pile.lowestBox();
            const float excess =
                side == ToRight ? box.max.y - neighbour->room->high : neighbour->room->low - box.min.y;
            excessOf(*neighbour) = std::max(excessOf(*neighbour), excess);
            most = std::max(most, excess);
        }
        for (Neighbour* const neighbour : pushed) {
            neighbour->pile.move(-static_cast<float>(side) * excessOf(*neighbour));
            rows_.hangOnShelfBelow(neighbour->pile);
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
    const bool isTester_, isInHand_;
    std::vector<Neighbour> neighbours_;
    std::vector<const SO*> strangers_; // products of bays that are turned otherwise: nobody pushes them
    std::unordered_set<const SO*> takenPiles_; // the lowest of those neighbours that carry others
};

bool areApart(const std::vector<SO*>& items)
{
    for (auto item = items.begin(); item != items.end(); ++item)
        if (std::any_of(items.begin(), item,
                        [&](const SO* other) { return standInEachOther(**item, *other); }))
            return false;
    return true;
}

} // namespace

bool seatOnShelf(QorObject& planogram, SO& item, Seating seating)
{
    return seatTogether(planogram, {&item}, seating);
}

bool seatTogether(QorObject& planogram, const std::vector<SO*>& items, Seating seating)
{
    std::vector<SO*> lowest;
    for (SO* item : items) {
        if (!item->getObject() || isFixed(*item->getObject()))
            continue;
        applyWidthFlag(*item);
        if (seating == Seating::MoveItem) {
            if (!item->getHookParent() && !hookToNearest(*item))
                return false;
            while (isMovable(item->getHookParent()))
                item = item->getHookParent();
        }
        if (std::find(lowest.begin(), lowest.end(), item) == lowest.end())
            lowest.push_back(item);
    }
    if (lowest.empty())
        return true;
    Seat seat(planogram, lowest, seating);
    if (seating == Seating::MoveItem)
        return lowest.size() == 1 ? seat.takePlace()
                                  : areApart(lowest) && seat.isInOneRow() && seat.takePlace();
    seat.makeRoom();
    return true;
}

bool carriesFreely(const SO& part)
{
    std::vector<const SO*> carried, others;
    for (const SO* const product : productColumnsOf(part.getHolder()))
        (product->hangsOn(part) ? carried : others).push_back(product);
    return std::none_of(carried.begin(), carried.end(), [&](const SO* product) {
        return std::any_of(others.begin(), others.end(),
                           [&](const SO* other) { return standInEachOther(*product, *other); });
    });
}

} // namespace qorin
