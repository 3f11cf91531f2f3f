#include "plano/seating.h"

#include "objects/snapping.h"
#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"

#include <algorithm>

namespace qorin {

namespace {

// Products that touch, or share less than this, leave each other alone.
constexpr float Tolerance = 0.25f;

enum class Pushed { All, TestersOnly };

bool isFixed(const QorObject& object) { return getNumber(object, "flags") & 1; }

// What is selected is in the user's hand, with all that hangs on it.
bool isInHand(const SO& instance)
{
    const SO* holder = &instance;
    while (holder && !holder->isSelected())
        holder = holder->getHookParent();
    return holder;
}

bool isPushable(const SO& instance, Pushed pushed)
{
    const QorObject* const object = instance.getObject();
    if (!object || isInHand(instance) || isFixed(*object))
        return false;
    if (hasType(*object, "TesterStub"))
        return true;
    return pushed == Pushed::All &&
           (hasType(*object, "ProductColumn") || hasType(*object, "tool") || hasType(*object, "ToolStub"));
}

void moveAlongShelf(SO& instance, float way)
{
    setPositionAt(instance, instance.getAbsolutePosition() + Vect3{0, way, 0}, false);
}

// Products that stand on each other, and move as one.
Box3 stackBox(const SO& lowest)
{
    Box3 box = lowest.getBox();
    for (const SO* const item : hookedItemsOf(lowest))
        box.merge(item->getBox());
    return box;
}

struct Neighbour {
    SO* so;
    Box3 box;
};

std::vector<Neighbour> findNeighbours(const QorObject& planogram, const SO& item, Pushed pushed)
{
    std::vector<Neighbour> neighbours;
    for (SO& instance : planogram.getSOs()) {
        const SO* const below = instance.getHookParent();
        if (isPushable(instance, pushed) && !instance.hangsOn(item) && !(below && isPushable(*below, pushed)))
            neighbours.push_back({&instance, stackBox(instance)});
    }
    return neighbours;
}

// Pushes whatever stands in the way of an item to one side, and whatever is in the way of that.
class Push {
public:
    enum Side { ToLeft = -1, ToRight = 1 };

    Push(const SO& item, Side side, std::vector<Neighbour>& neighbours, const Box3& shelves)
        : side_(side),
          neighbours_(neighbours),
          shelves_(shelves),
          chain_{stackBox(item)}
    {
    }

    void run()
    {
        const float start = place(chain_.front());
        while (Neighbour* const next = findNearestBeyond(start)) {
            pushBehindChain(*next);
            pushed_.push_back(next);
            chain_.push_back(next->box);
        }
        if (pushed_.empty())
            return;
        const float excess = passesShelves(pushed_.back()->box);
        for (Neighbour* const neighbour : pushed_) {
            if (excess > 0)
                moveAlongShelf(*neighbour->so, -side_ * excess);
            hookToNearest(*neighbour->so);
            neighbour->box = stackBox(*neighbour->so);
        }
    }

private:
    // Grows to the side to which things are pushed.
    float place(const Box3& box) const { return static_cast<float>(side_) * box.centre().y; }

    float passesShelves(const Box3& box) const
    {
        if (!shelves_.valid())
            return 0;
        return side_ == ToRight ? box.max.y - shelves_.max.y : shelves_.min.y - box.min.y;
    }

    bool isInTheWay(const Neighbour& neighbour) const
    {
        return std::find(pushed_.begin(), pushed_.end(), &neighbour) == pushed_.end() &&
               std::any_of(chain_.begin(), chain_.end(),
                           [&](const Box3& box) { return neighbour.box.overlaps(box, Tolerance); });
    }

    Neighbour* findNearestBeyond(float start)
    {
        Neighbour* nearest = nullptr;
        for (Neighbour& neighbour : neighbours_)
            if (place(neighbour.box) >= start && (!nearest || place(neighbour.box) < place(nearest->box)) &&
                isInTheWay(neighbour))
                nearest = &neighbour;
        return nearest;
    }

    void pushBehindChain(Neighbour& neighbour)
    {
        for (const Box3& box : chain_) {
            if (!neighbour.box.overlaps(box, Tolerance))
                continue;
            const float way =
                side_ == ToRight ? box.max.y - neighbour.box.min.y : box.min.y - neighbour.box.max.y;
            moveAlongShelf(*neighbour.so, way);
            neighbour.box = stackBox(*neighbour.so);
        }
    }

    const Side side_;
    std::vector<Neighbour>& neighbours_;
    const Box3& shelves_;
    std::vector<Neighbour*> pushed_;
    std::vector<Box3> chain_; // the item, and behind it what was pushed
};

void pushNeighbours(const QorObject& planogram, const SO& item, Pushed pushed, const Box3& shelves)
{
    std::vector<Neighbour> neighbours = findNeighbours(planogram, item, pushed);
    Push(item, Push::ToRight, neighbours, shelves).run();
    Push(item, Push::ToLeft, neighbours, shelves).run();
}

// The first neighbour that the item still stands in.
SO* findOverlapping(const QorObject& planogram, const SO& item, Pushed pushed)
{
    const Box3 box = stackBox(item);
    for (const Neighbour& neighbour : findNeighbours(planogram, item, pushed))
        if (neighbour.box.overlaps(box, Tolerance))
            return neighbour.so;
    return nullptr;
}

void keepWithinShelves(SO& item, const Box3& shelves)
{
    const Box3 box = item.getBox();
    if (!shelves.valid() || !box.valid())
        return;
    if (box.min.y < shelves.min.y)
        moveAlongShelf(item, shelves.min.y - box.min.y);
    else if (box.max.y > shelves.max.y)
        moveAlongShelf(item, shelves.max.y - box.max.y);
}

} // namespace

bool seatOnShelf(QorObject& planogram, SO& item, Seating seating)
{
    if (!item.getObject() || isFixed(*item.getObject()))
        return true;
    applyWidthFlag(item);
    const Pushed pushed = hasType(*item.getObject(), "TesterStub") ? Pushed::TestersOnly : Pushed::All;
    const Box3 shelves = shelvesBox(planogram);
    if (seating == Seating::MoveItem) {
        keepWithinShelves(item, shelves);
        hookToNearest(item);
    }
    pushNeighbours(planogram, item, pushed, shelves);
    if (seating == Seating::KeepItem)
        return true;
    // The end of the shelves may have driven neighbours back into the item: now it has to give way itself.
    if (const SO* const neighbour = findOverlapping(planogram, item, pushed))
        pushNeighbours(planogram, *neighbour, pushed, shelves);
    return !findOverlapping(planogram, item, pushed);
}

} // namespace qorin
