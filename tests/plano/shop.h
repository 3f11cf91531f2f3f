// A small shop, and the eyes of a planner: whoever changes something in it ends with expectSound().
#pragma once

#include "core/numbers.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/generator.h"
#include "plano/mounting.h"
#include "plano/product_boxes.h"
#include "plano/seating.h"
#include "plano/tool_catalogue.h"
#include "plano/working_sets.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <array>

namespace qorin {

inline Str describe(const SO& item)
{
    const Box3 box = item.getBox();
    return item.getObject()->getName() + ' ' + floatToText(box.min.y) + " to " + floatToText(box.max.y) +
           " at " + floatToText(box.min.z);
}

// As somebody sees it who stands before an item, whose bay may be turned. In millimetres, however small the
// item has been made.
inline Box3 seenFrom(const SO& item, const SO& other)
{
    Mat4 place = item.getMatrix();
    for (int axis = 0; axis < 3; ++axis)
        place.linear[axis] = normalised(place.linear[axis]);
    return other.getObject()->getBox().transformed(other.getMatrix() * inverse(place));
}

inline bool standInEachOther(const SO& a, const SO& b)
{
    constexpr float Tolerance = 0.26f;
    return a.getBox().overlaps(b.getBox(), Tolerance) && seenFrom(a, a).overlaps(seenFrom(a, b), Tolerance) &&
           seenFrom(b, b).overlaps(seenFrom(b, a), Tolerance);
}

// As high as its peg, somewhere along the back.
inline bool hangsOnPeg(const SO& item)
{
    const HooksAssociation& hooks = *item.getAssociation();
    const SO& back = *hooks.parent.get();
    const Vect3 hook = hooks.childHook.get()->getPosition() * item.getMatrix() * inverse(back.getMatrix());
    const Box3& box = back.getObject()->getBox();
    return std::abs(hook.z - hooks.parentHook.get()->getPosition().z) < 0.5f && box.min.y < hook.y &&
           hook.y < box.max.y;
}

// On shelves from end to end, or on another product. Or it hangs on a peg.
inline bool standsOnSomething(const QorObject& planogram, const SO& item)
{
    const SO* const parent = item.getHookParent();
    if (!parent || getMount(*item.getObject()) == Mount::OnPegs)
        return parent && hangsOnPeg(item);
    const Box3 box = seenFrom(item, item);
    const auto carries = [&](float end) {
        for (const SO& other : planogram.getSOs()) {
            const Box3 below = seenFrom(item, other);
            // The gap above a product grows with it.
            const float gap = 0.5f * std::max(1.0f, length(other.getMatrix().linear.z));
            if (&other != &item && below.min.y < end && end < below.max.y &&
                std::abs(below.max.z - box.min.z) < gap)
                return true;
        }
        return false;
    };
    return isShelf(*parent->getObject()) ? carries(box.min.y + 0.5f) && carries(box.max.y - 0.5f)
                                         : carries(box.center().y);
}

// A tall product may reach through the next board, but no pile. Where the upper one is deeper, a board may
// lie below it behind the lowest one.
inline bool standsThroughBoard(const QorObject& planogram, const SO& item)
{
    const SO* lowest = &item;
    while (lowest->getHookParent() && isColumn(*lowest->getHookParent()->getObject()))
        lowest = lowest->getHookParent();
    if (lowest == &item)
        return false;
    const Box3 own = seenFrom(item, item), base = seenFrom(item, *lowest);
    Box3 pile = own;
    pile.min.x = std::max(own.min.x, base.min.x);
    pile.min.z = base.min.z;
    return std::any_of(planogram.getSOs().begin(), planogram.getSOs().end(), [&](const SO& board) {
        if (!board.getObject() || !isShelf(*board.getObject()) ||
            !vectorsNear(board.getMatrix().linear.y, item.getMatrix().linear.y, 0.001f)) // of a turned bay
            return false;
        const Box3 box = seenFrom(item, board);
        const Mat4 toBoard = item.getMatrix() * inverse(board.getMatrix()); // one of them may be tilted
        return std::ranges::any_of(std::array{own, pile}, [&](const Box3& part) {
            return box.overlaps(part, 0.5f) &&
                   seenFrom(board, board).overlaps(part.transformed(toBoard), 0.5f);
        });
    });
}

// A planner may tilt one into others.
inline Str findCrossedShelves(const QorObject& planogram)
{
    WorkSOs shelves;
    for (const SO* const bay : baysOf(planogram))
        for (SO* const shelf : shelvesOf(*bay))
            if (shelf->getOrientation().y == 0)
                shelves.push_back(shelf);
    for (std::size_t i = 0; i < shelves.size(); ++i)
        for (std::size_t other = 0; other < i; ++other)
            if (standInEachOther(*shelves[i], *shelves[other]))
                return describe(*shelves[i]) + " is in " + describe(*shelves[other]);
    return {};
}

inline bool hangsInBoard(const QorObject& planogram, const SO& item)
{
    return getMount(*item.getObject()) == Mount::OnPegs &&
           std::any_of(planogram.getSOs().begin(), planogram.getSOs().end(), [&](const SO& board) {
               return board.getObject() && isShelf(*board.getObject()) && standInEachOther(item, board);
           });
}

// Boards and backs are built as large as they are to be.
inline Str findBlownUp(const QorObject& planogram)
{
    for (const SO& part : planogram.getSOs())
        if (part.getObject() && (isShelf(*part.getObject()) || isBay(*part.getObject())) &&
            (part.getSize() != 1 || part.getScales() != Vect3{1, 1, 1}))
            return describe(part) + " has been blown up";
    return {};
}

// What a planner would see at once: a product or a shelf inside another one, a product that stands on
// nothing, or furniture that has changed with a product. Empty when all is well.
inline Str findFault(const QorObject& planogram)
{
    if (const Str blownUp = findBlownUp(planogram); !blownUp.empty())
        return blownUp;
    if (const Str crossed = findCrossedShelves(planogram); !crossed.empty())
        return crossed;
    const WorkSOs products = productColumnsOf(planogram);
    for (std::size_t i = 0; i < products.size(); ++i) {
        if (!standsOnSomething(planogram, *products[i]))
            return describe(*products[i]) + " stands on nothing";
        if (hangsInBoard(planogram, *products[i]))
            return describe(*products[i]) + " hangs in a board";
        if (standsThroughBoard(planogram, *products[i]))
            return describe(*products[i]) + " stands on others through a board";
        for (std::size_t other = 0; other < i; ++other)
            if (standInEachOther(*products[i], *products[other]))
                return describe(*products[i]) + " is in " + describe(*products[other]);
    }
    return {};
}

class ShopTest : public testing::Test {
protected:
    SO& addBay(int shelves = 4)
    {
        BayDesign design;
        design.nrOfShelves = shelves;
        return addBay(design);
    }
    SO& addBay(const BayDesign& design)
    {
        makeBay(planogram, design);
        lineUpBays(planogram);
        return *baysOf(planogram).back();
    }
    // Counted from the base.
    static SO& shelf(const SO& bay, int number)
    {
        const WorkSOs shelves = shelvesOf(bay);
        return *shelves[shelves.size() - 1 - static_cast<std::size_t>(number)];
    }

    QorObject& makeColumn(float width, float height = 100, float depth = 100, std::string_view more = {})
    {
        QorObject& product = makeProductObject(
            universe, {.texts = {.reference = {}, .brand = {}, .brandLine = {}, .name = "Tea"},
                       .size = {depth, width, height}});
        product.setUserData(product.getUserData() + Str(more));
        return makeProductColumn(product, universe, {});
    }

    // Hung on a shelf with its middle at a place along the bays, whoever stands there.
    SO& put(const SO& onShelf, float middle, QorObject& column)
    {
        SO& item = *planogram.createSO(&column);
        item.setPosition({onShelf.getBox().max.x, middle, onShelf.getBox().max.z});
        EXPECT_TRUE(hookToNearest(item));
        return item;
    }
    SO& put(const SO& onShelf, float middle, float width) { return put(onShelf, middle, makeColumn(width)); }

    SO& stack(SO& below, QorObject& column)
    {
        SO& item = *planogram.createSO(&column);
        item.setPosition(below.getAbsolutePosition() + Vect3{0, 0, below.getBox().size().z});
        EXPECT_TRUE(hookToNearest(item));
        EXPECT_EQ(item.getHookParent(), &below);
        return item;
    }

    bool seat(SO& item) { return seatOnShelf(planogram, item, Seating::MoveItem); }

    static float middle(const SO& item) { return item.getBox().center().y; }

    void expectSound() const { EXPECT_EQ(findFault(planogram), ""); }

    QorUniverse universe;
    QorObject& planogram = universe.objects.add("scene");
};

} // namespace qorin
