#include "plano/pile.h"

#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/working_sets.h"
#include "scene/snapping.h"

#include <utility>

namespace qorin {

bool isBeside(const Box3& a, const Box3& b)
{
    return a.max.x > b.min.x + TouchTolerance && b.max.x > a.min.x + TouchTolerance &&
           a.max.z > b.min.z + TouchTolerance && b.max.z > a.min.z + TouchTolerance;
}

Pile::Pile(SO& lowest, const Outlook& outlook, std::span<SO* const> companions)
    : lowest_(&lowest),
      companions_(companions),
      outlook_(&outlook)
{
    measure();
}

void Pile::measure()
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

Range Pile::heights() const
{
    Range heights{lowestBox().min.z, lowestBox().max.z};
    for (const Box3& box : boxes_)
        heights = merged(heights, {box.min.z, box.max.z});
    if (const HooksAssociation* const hooks = lowest_->getAssociation();
        hooks && hooks->parentHook->getClass() == plano_hook::Peg) {
        const float hook = (hooks->parentHook->getPosition() * hooks->parent->getMatrix()).z;
        heights = merged(heights, {hook, hook});
    }
    return heights;
}

bool Pile::overlaps(const Box3& box, float tolerance) const
{
    return std::any_of(boxes_.begin(), boxes_.end(),
                       [&](const Box3& own) { return own.overlaps(box, tolerance); });
}

bool Pile::overlaps(const Pile& other) const
{
    return std::any_of(boxes_.begin(), boxes_.end(), [&](const Box3& own) { return other.overlaps(own); });
}

bool Pile::isBeside(const Box3& box) const
{
    return std::any_of(boxes_.begin(), boxes_.end(),
                       [&](const Box3& own) { return qorin::isBeside(own, box); });
}

float Pile::growthThrough(const Box3& board) const
{
    float growth = 0;
    visitLowest([&](SO& lowest) {
        if (lowest.getHookedInstances().empty()) // as nearly all
            return;
        const float base = outlook_->boxOf(lowest).min.z;
        for (const SO* const item : withHookedItems(lowest)) {
            if (item == &lowest || !item->getObject() || !holdsProducts(*item->getObject()))
                continue;
            Box3 box = outlook_->boxOf(*item);
            box.min.z = base;
            if (board.overlaps(box, TouchTolerance))
                growth = std::max(growth, box.max.z - board.min.z);
        }
    });
    return growth;
}

bool Pile::standsIn(const SO& other) const
{
    bool doesStand = false;
    visitLowest([&](SO& item) {
        for (const SO* const part : withHookedItems(item))
            doesStand |= part->getObject() && collide(*part, other);
    });
    return doesStand;
}

void Pile::move(float way)
{
    if (way == 0)
        return;
    visitLowest([&](SO& item) {
        setPositionAt(item, item.getAbsolutePosition() + outlook_->toRight() * way, false);
    });
    measure();
}

void Pile::moveBeside(const Pile& other, Side side)
{
    float way = 0;
    for (bool isFree = false; !std::exchange(isFree, true);) {
        for (const Box3& own : boxes_) {
            for (const Box3& box : other.boxes_) {
                const Vect3 moved{0, way, 0};
                if (!Box3{own.min + moved, own.max + moved}.overlaps(box, TouchTolerance))
                    continue;
                way = side == ToRight ? box.max.y - own.min.y : box.min.y - own.max.y;
                isFree = false;
            }
        }
    }
    move(way);
}

void Pile::fillColumns()
{
    visitLowest([](SO& item) {
        for (const SO* const part : withHookedItems(item))
            if (part->getObject() && isColumn(*part->getObject()))
                fillColumn(*part->getObject());
    });
    measure();
}

} // namespace qorin
