#include "core/angles.h"
#include "plano/planogram_change.h"
#include "tests/dice.h"
#include "tests/plano/shop.h"

namespace qorin {
namespace {

std::vector<float> middles(const std::vector<SO*>& items)
{
    std::vector<float> places;
    for (const SO* const item : items)
        places.push_back(std::round(item->getBox().center().y));
    return places;
}

// Where products of a width stand on a shelf from 0 to 1000, where one more comes to them, and where all
// stand then: that one first.
TEST_F(ShopTest, NeighboursMakeRoomAlongTheShelf)
{
    struct Case {
        const char* name;
        std::vector<float> before;
        float width, place;
        std::vector<float> after; // empty when it finds no room
    };
    const Case cases[] = {
        {"beside them", {100, 300}, 100, 500, {500, 100, 300}},
        {"between them", {400, 500, 600}, 100, 510, {510, 310, 410, 610}},
        {"at the end", {850, 950}, 100, 920, {850, 750, 950}},
        {"over the end", {950}, 100, 990, {950, 850}},
        {"at the start", {50, 150}, 100, 60, {150, 50, 250}},
        {"too wide for the shelf", {}, 1100, 500, {}},
        {"no room", {50, 150, 250, 350, 450, 550, 650, 750, 850, 950}, 100, 500, {}},
        {"the last place",
         {50, 150, 250, 350, 450, 550, 650, 750, 850},
         100,
         420,
         {450, 50, 150, 250, 350, 550, 650, 750, 850, 950}},
        {"larger than a neighbour", {400, 500, 600}, 300, 500, {500, 300, 700, 800}},
    };
    const SO& board = shelf(addBay(2), 1);
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        std::vector<SO*> items;
        for (const float place : test.before)
            items.push_back(&put(board, place, 100));
        items.insert(items.begin(), &put(board, test.place, test.width));
        EXPECT_EQ(seat(*items.front()), !test.after.empty());
        if (!test.after.empty()) {
            EXPECT_EQ(middles(items), test.after);
            expectSound();
        }
        for (SO* const item : items)
            destroySOTree(*item);
    }
}

// From bay to bay over shelves that join, but never over a step, a gap or a shelf that is full.
TEST_F(ShopTest, ProductsArePushedAlongTheRowOfTheirShelf)
{
    SO &first = addBay(2), &second = addBay(2), &third = addBay(2);
    SO &left = shelf(first, 1), &middleShelf = shelf(second, 1), &right = shelf(third, 1);
    const auto fill = [&](const SO& board, int count) {
        std::vector<SO*> items;
        for (int i = 0; i < count; ++i)
            items.push_back(&put(board, board.getBox().min.y + 50 + 100 * static_cast<float>(i), 100));
        return items;
    };
    const std::vector<SO*> row = fill(left, 10);
    SO& newcomer = put(left, 510, 100);
    ASSERT_TRUE(seat(newcomer));
    expectSound();
    EXPECT_NEAR(middle(*row.back()), 1050, 0.1f);
    EXPECT_EQ(row.back()->getHookParent(), &middleShelf);
    destroySOTree(*row.back());

    middleShelf.setPosition(middleShelf.getPosition() + Vect3{0, 0, 50});
    SO& refused = put(left, 510, 100);
    EXPECT_FALSE(seat(refused));
    destroySOTree(refused);

    // Two may stand on the right shelf: a third one has to look for another.
    ShelfChange limit;
    limit.maxFacings = 2;
    rebuildShelf(right, limit);
    fill(right, 2);
    EXPECT_FALSE(canTakeProduct(right, makeColumn(100)));
    SO& other = put(right, 2500, 100);
    EXPECT_NE(other.getHookParent(), &right);
    seat(other);
    EXPECT_EQ(productColumnCount(right), 2);
}

// He would hang in the air before it.
TEST_F(ShopTest, NobodyIsPushedOntoAShelfThatIsMuchShallower)
{
    const SO& board = shelf(addBay(2), 1);
    ASSERT_TRUE(rebuildShelf(shelf(addBay(2), 1), {.depth = 150}));
    const SO& last = put(board, 950, 100);
    ASSERT_TRUE(seat(put(board, 930, 100)));
    EXPECT_LT(last.getBox().max.y, 1000.3f);
    expectSound();
}

// As several do that come at once: the first one finds the others in each other.
TEST_F(ShopTest, NobodyIsPushedOffAShelfThatIsTooFull)
{
    SO &bay = addBay(2), &below = shelf(bay, 0);
    put(below, 350, makeColumn(100, 400)); // reaches up to the next shelf
    for (int i = 0; i < 6; ++i)
        put(below, 450 + 100 * static_cast<float>(i), 100);
    put(below, 600, 500);
    EXPECT_FALSE(seat(put(shelf(bay, 1), 340, 100)));
}

TEST_F(ShopTest, AColumnIsAsDeepAsBeforeWhereItIsPutBack)
{
    SO &deep = shelf(addBay(2), 1), &shallow = shelf(addBay(2), 1);
    ShelfChange change;
    change.depth = 150;
    ASSERT_TRUE(rebuildShelf(shallow, change));
    SO& item = put(deep, 500, 100);
    ASSERT_TRUE(seat(item));
    const Vect3 size = item.getBox().size();
    PlanogramChange move(item);
    ASSERT_TRUE(hookTo(item, shallow));
    fillColumn(*item.getObject());
    ASSERT_LT(item.getBox().size().x, size.x);
    move.takeBack();
    EXPECT_TRUE(vectorsNear(item.getBox().size(), size, 0.01f));
}

TEST_F(ShopTest, WhatStandsOnAProductMovesWithIt)
{
    SO& board = shelf(addBay(2), 1);
    QorObject &low = makeColumn(100, 100, 100, ",stackable=1"),
              &high = makeColumn(140, 80, 100, ",stackable=1");
    SO& bottom = put(board, 500, low);
    SO& top = stack(bottom, high);
    EXPECT_EQ(productColumnCount(board), 2);

    // Tall enough to touch both, and low enough for the place under the upper one.
    SO& tall = put(board, 610, makeColumn(100, 190));
    ASSERT_TRUE(seat(tall));
    EXPECT_NEAR(middle(bottom), 490, 0.1f);
    EXPECT_NEAR(middle(top), 490, 0.1f);
    destroySOTree(tall);
    SO& flat = put(board, 591, makeColumn(100, 50));
    ASSERT_TRUE(seat(flat));
    EXPECT_NEAR(middle(bottom), 490, 0.1f);
    expectSound();
}

// Below, there is room beside it.
TEST_F(ShopTest, WhatStandsOnAProductStandsInNoFixedOne)
{
    SO& board = shelf(addBay(2), 1);
    put(board, 700, makeColumn(100, 180)).getObject()->setUserDataValue("flags", "1");
    const auto makeTin = [&](float width) -> QorObject& {
        return makeColumn(width, 100, 100, ",stackable=1");
    };
    SO& tin = put(board, 595, makeTin(100));
    stack(tin, makeTin(140));
    EXPECT_FALSE(seat(tin));
}

// From several shelves to one, where what has stood below others comes to stand on them.
TEST_F(ShopTest, WhatIsDroppedTogetherStandsApartAtTheTopToo)
{
    SO& board = shelf(addBay(2), 1);
    const auto makeTin = [&](float width) -> QorObject& {
        return makeColumn(width, 100, 100, ",stackable=1");
    };
    SO &left = put(board, 300, makeTin(100)), &right = put(board, 400, makeTin(100));
    SO &onLeft = stack(left, makeTin(140)), &onRight = stack(right, makeTin(100));
    ASSERT_TRUE(standInEachOther(onLeft, onRight));
    const std::vector<SO*> tins{&left, &right, &onLeft, &onRight};
    PlanogramChange change(tins);
    for (SO* const tin : tins)
        tin->takeOffHook();
    EXPECT_TRUE(change.settle());
    EXPECT_EQ(onLeft.getHookParent(), &left);
    EXPECT_EQ(onRight.getHookParent(), &right);
    expectSound();
}

// As files have them. Nobody makes another one.
TEST_F(ShopTest, APileThatGrowsThroughABoardCanBeMoved)
{
    const SO& board = shelf(addBay(), 1);
    const auto makeTin = [&]() -> QorObject& { return makeColumn(100, 110, 100, ",stackable=1"); };
    SO &old = put(board, 300, makeTin()), &other = put(board, 800, makeTin());
    SO& top = stack(old, makeTin());
    const auto move = [&](SO& item, const Vect3& way) {
        PlanogramChange change(item);
        item.detachFromParent();
        item.setPosition(item.getPosition() + way);
        return change.settle();
    };
    EXPECT_TRUE(move(old, {0, 200, 0}));
    EXPECT_NEAR(middle(top), 500, 0.1f);
    EXPECT_FALSE(move(top, {0, 300, 0})) << "onto the other one";
    EXPECT_EQ(top.getHookParent(), &old);
    stack(top, makeTin());
    EXPECT_TRUE(move(old, {0, 50, 0}));
    EXPECT_FALSE(move(other, {0, -250, 330})) << "onto the pile";
}

TEST_F(ShopTest, FixedProductsStayAndTestersStandInFront)
{
    SO& board = shelf(addBay(2), 1);
    SO &fixed = put(board, 700, 100), &left = put(board, 500, 100), &item = put(board, 560, 100);
    fixed.getObject()->setUserDataValue("flags", "1");
    ASSERT_TRUE(seat(item));
    EXPECT_NEAR(middle(fixed), 700, 0.1f);
    EXPECT_NEAR(middle(left), 460, 0.1f);
    SO& next = put(board, 640, 100);
    ASSERT_TRUE(seat(next));
    EXPECT_NEAR(middle(next), 600, 0.1f);
    expectSound();

    QorObject& model = makeProductObject(universe, {.texts = {}, .size = {50, 50, 50}});
    model.setUserData("type=tester,name=Try");
    SO& tester = put(board, 600, makeProductColumn(model, universe, {}));
    ASSERT_TRUE(seat(tester));
    EXPECT_NEAR(middle(tester), 600, 0.1f);
    EXPECT_NEAR(middle(next), 600, 0.1f);
}

// Along its own shelves, wherever they go.
TEST_F(ShopTest, TurnedBaysHaveTheirOwnRow)
{
    SO &bay = addBay(2), &board = shelf(bay, 1);
    bay.getObject()->setUserDataValue("free", "1");
    bay.setPosition({2000, 300, bay.getPosition().z});
    bay.setOrientation({Pi / 2, 0, 0});
    const Vect3 center = board.getBox().center();
    const auto putAt = [&](float along) -> SO& {
        SO& item = *planogram.createSO(&makeColumn(100));
        item.setPosition({center.x - along, board.getBox().max.y, board.getBox().max.z});
        EXPECT_TRUE(hookToNearest(item));
        return item;
    };
    SO &a = putAt(-20), &b = putAt(480), &item = putAt(30);
    ASSERT_TRUE(seat(item));
    EXPECT_NEAR(a.getBox().center().x, center.x + 70, 0.1f);
    SO& last = putAt(490);
    ASSERT_TRUE(seat(last));
    EXPECT_NEAR(last.getBox().center().x, center.x - 450, 0.1f);
    EXPECT_NEAR(b.getBox().center().x, center.x - 350, 0.1f);
}

// However little it is turned: at the end of a deep shelf, a product would soon stand in the air.
TEST_F(ShopTest, NobodySharesARowWithATurnedBay)
{
    struct Case {
        const char* name;
        Vect3 place;
        float turn;
    };
    SO &straight = addBay(2), &turned = addBay(2);
    turned.getObject()->setUserDataValue("free", "1");
    for (const Case& test :
         {Case{"in front", {2000, 300, 0}, Pi / 2}, {"at its end", {0, 1500, 0}, 0.0075f}}) {
        SCOPED_TRACE(test.name);
        turned.setPosition(withComponent(test.place, 2, turned.getPosition().z));
        turned.setOrientation({test.turn, 0, 0});
        SO &item = put(shelf(straight, 1), 990, 100), &other = *planogram.createSO(&makeColumn(100));
        other.setPosition(shelf(turned, 1).getBox().center());
        ASSERT_TRUE(hookTo(other, shelf(turned, 1)));
        const Vect3 place = other.getAbsolutePosition();
        EXPECT_FALSE(seatTogether(planogram, {&item, &other}, Seating::MoveItem));
        ASSERT_TRUE(seat(item));
        EXPECT_NEAR(middle(item), 950, 0.1f);
        EXPECT_EQ(other.getAbsolutePosition(), place);
        expectSound();
        destroySOTree(item);
        destroySOTree(other);
    }
}

// The last ones of a column reach down to products that are far below the first one.
TEST_F(ShopTest, ProductsStandApartBehindEachOtherOnATiltedShelf)
{
    SO &bay = addBay(2), &board = shelf(bay, 1);
    bay.getObject()->setUserDataValue("free", "1");
    bay.setOrientation({Pi, 0, 0});
    board.setOrientation({0, 0.3f, 0});
    SO& tall = put(shelf(bay, 0), 500, makeColumn(100, board.getBox().center().z - 100, 300));
    SO& item = put(board, 500, 100);
    ASSERT_GT(item.getBox().min.z, tall.getBox().max.z);
    ASSERT_TRUE(seat(item));
    expectSound();
}

// Boards lie between the pegs, or before them.
TEST_F(ShopTest, PeggedProductsHangClearOfTheBoards)
{
    const SO& bay = addBay();
    for (float height = 150; height < 900; height += 10) {
        QorObject& column = makeColumn(100, 120);
        setProductColumnMount(column, Mount::OnPegs);
        SO& item = *planogram.createSO(&column);
        item.setPosition({400, 500, height});
        ASSERT_TRUE(hookToNearest(item));
        for (const SO* const board : shelvesOf(bay))
            EXPECT_FALSE(standInEachOther(item, *board)) << "from " << height << ": " << describe(item);
        destroySOTree(item);
    }
}

TEST_F(ShopTest, APeggedColumnGrowsIntoNoBoard)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    ASSERT_TRUE(rebuildShelf(board, {.depth = 150, .distanceFromBack = 150}));
    QorObject& column = makeColumn(100, 120);
    column.setUserDataValue("prodCount", "1");
    setProductColumnMount(column, Mount::OnPegs);
    SO& item = *planogram.createSO(&column);
    item.setPosition({100, 500, 250});
    ASSERT_TRUE(hookToNearest(item));
    ASSERT_LT(item.getBox().min.z, board.getBox().min.z) << "it hangs behind the board";
    ASSERT_GT(item.getBox().max.z, board.getBox().max.z);
    EXPECT_TRUE(seat(item));
    column.setUserDataValue("prodCount", "2");
    EXPECT_FALSE(seat(item));
}

TEST_F(ShopTest, APeggedProductReachesIntoNoBoardOfATurnedBay)
{
    SO &bay = addBay(), &turned = addBay(), &board = shelf(turned, 1);
    turned.getObject()->setUserDataValue("free", "1");
    turned.setOrientation({Pi / 2, 0, 0});
    turned.setPosition(turned.getPosition() + Vect3{450, 500, 0} - turned.getBox().min);
    board.setPosition(board.getPosition() + Vect3{0, 0, 60}); // no other board lies so high
    const Box3 box = board.getBox();
    QorObject& column = makeColumn(100, 100, box.min.x + 50);
    setProductColumnMount(column, Mount::OnPegs);
    SO& item = *planogram.createSO(&column);
    item.setPosition({0, 700, box.center().z - 50});
    ASSERT_TRUE(hookTo(item, bay));
    ASSERT_TRUE(standInEachOther(item, board));
    EXPECT_FALSE(seat(item));
    item.setPosition(item.getPosition() + Vect3{0, -400, 0});
    EXPECT_TRUE(seat(item));
}

// Also one that is so flat that it hangs above the back.
TEST_F(ShopTest, PeggedProductsStayOnTheirBack)
{
    SO &bay = addBay(), &next = addBay();
    next.getObject()->setUserDataValue("free", "1");
    next.setPosition(next.getPosition() + Vect3{0, 1000, 0});
    for (const float height : {5.0f, 100.0f}) {
        QorObject& column = makeColumn(100, height);
        setProductColumnMount(column, Mount::OnPegs);
        SO& item = *planogram.createSO(&column);
        item.setPosition({0, 1500, bay.getBox().max.z});
        ASSERT_TRUE(hookTo(item, bay));
        ASSERT_TRUE(seat(item));
        expectSound();
    }
}

// Where it hangs on nothing yet, it has no right to stay in a board.
TEST_F(ShopTest, AProductThatIsTooTallForThePegsIsNotAdded)
{
    const Box3 board = shelf(addBay(), 1).getBox();
    QorObject& column = makeColumn(100, 400);
    setProductColumnMount(column, Mount::OnPegs);
    SO& item = *planogram.createSO(&column);
    item.setPosition({board.max.x, 500, board.min.z - 200});
    EXPECT_FALSE(seatOnShelf(planogram, item, Seating::MoveItem, growthsOf({&item})));
}

TEST_F(ShopTest, StaysSoundWhateverIsDroppedWhere)
{
    Dice dice;
    BayDesign withSides;
    withSides.lateralSides = true;
    for (int i = 0; i < 3; ++i)
        addBay(i == 1 ? withSides : BayDesign());
    SO& moved = shelf(*baysOf(planogram).back(), 2);
    moved.setPosition(moved.getPosition() + Vect3{0, 0, 40});
    std::vector<SO*> items;
    int seated = 0;
    for (int i = 0; i < 600; ++i) {
        SO* item = items.empty() || dice.below(3) == 0
                       ? nullptr
                       : items[dice.below(static_cast<std::uint32_t>(items.size()))];
        const bool isNew = !item;
        if (isNew) {
            QorObject& column = makeColumn(dice.between(20, 220), dice.between(20, 180), 100,
                                           dice.below(2) ? ",stackable=1" : "");
            item = planogram.createSO(&column);
        }
        PlanogramChange change(*item);
        item->detachFromParent();
        item->setPosition({400, dice.between(-50, 3150), dice.between(0, 900)});
        if (change.settle()) {
            ++seated;
            if (isNew)
                items.push_back(item);
        } else if (isNew) {
            destroySOTree(*item);
        }
        expectSound();
        if (HasFailure())
            FAIL() << "after " << i;
    }
    EXPECT_GT(seated, 200);
}

} // namespace
} // namespace qorin
