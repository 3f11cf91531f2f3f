#include "plano/free_room.h"

#include "plano/elements.h"
#include "plano/outlook.h"
#include "plano/planogram_change.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"
#include "scene/snapping.h"

#include <algorithm>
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
        if (!part->hangsOn(shelf) && part->getObject() && isPutIntoBay(*part->getObject()))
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
    PlanogramChange change(shelf);
    if (!snapToNearestParent(shelf, {1, 1, 0}))
        return false;
    shelf.setOrientation({}); // it has taken the turn of the bay along from which it was copied
    shelf.setPosition(clampShelfZ(shelf, {0, 0, height}));
    return change.settle();
}

bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation)
{
    PlanogramChange change(shelf);
    shelf.setPosition(position);
    shelf.setOrientation(orientation);
    return change.settle();
}

} // namespace qorin
