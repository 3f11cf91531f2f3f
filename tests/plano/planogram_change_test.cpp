#include "core/angles.h"
#include "plano/alignment.h"
#include "plano/append_project.h"
#include "plano/free_room.h"
#include "plano/planogram_change.h"
#include "tests/plano/shop.h"

namespace qorin {
namespace {

// Where the middles of items are along their own shelf.
std::vector<float> placesOf(const std::vector<SO*>& items)
{
    std::vector<float> places;
    for (const SO* const item : items)
        places.push_back(
            std::round((item->getBox().center() * inverse(item->getHookParent()->getMatrix())).y));
    return places;
}

TEST_F(ShopTest, AlignedProductsStandSideBySideInTheirOrder)
{
    SO& bay = addBay(2);
    const SO& board = shelf(bay, 1);
    for (const float angle : {0.0f, Pi / 2}) {
        SCOPED_TRACE(angle);
        bay.getObject()->setUserDataValue("free", angle == 0 ? "0" : "1");
        bay.setOrientation({angle, 0, 0});
        std::vector<SO*> items;
        for (const auto& [place, width] : {std::pair{-350, 120.0f}, {-50, 160.0f}, {250, 80.0f}}) {
            SO& item = *planogram.createSO(&makeColumn(width, 50, 100, ",stackable=1"));
            item.setPosition(Vect3{200, static_cast<float>(place), 5} * board.getMatrix());
            ASSERT_TRUE(hookToNearest(item));
            item.setSelected(true);
            items.push_back(&item);
        }
        ASSERT_TRUE(alignSelected(planogram, Edge::Left));
        EXPECT_EQ(placesOf(items), (std::vector<float>{-350, -210, -90}));
        expectSound();
        ASSERT_TRUE(alignSelected(planogram, Edge::Right));
        EXPECT_EQ(placesOf(items), (std::vector<float>{-350, -210, -90}));
        items.back()->setSelected(false);
        items.front()->setFrozen(true);
        EXPECT_EQ(countSelectedItems(planogram), 1);
        for (SO* const item : items)
            destroySOTree(*item);
    }
}

// On the shelf below, the frozen one stands where the tin would have to go.
TEST_F(ShopTest, WhoCannotComeIntoLineIsNotPutElsewhere)
{
    const SO& bay = addBay();
    SO &high = put(shelf(bay, 2), 300, 100), &low = put(shelf(bay, 1), 700, 100);
    put(shelf(bay, 1), 300, 100).setFrozen(true);
    high.setSelected(true);
    low.setSelected(true);
    EXPECT_FALSE(alignSelected(planogram, Edge::Left));
    EXPECT_NEAR(middle(low), 700, 0.1f);
    expectSound();
}

TEST_F(ShopTest, FixedToolsHangOnTheirShelfWhereverTheyAreDragged)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    for (const char* const kind : {"METALSHELF", "PRESENTER", "DIVIDER2", "SHELF TALKER"}) {
        SCOPED_TRACE(kind);
        QorObject& model = makeProductObject(universe, {.texts = {}, .size = {50, 50, 50}});
        model.setUserData("type=tool,propType=" + Str(kind));
        SO& tool = put(board, 300, makeProductColumn(model, universe, {}));
        const float height = tool.getAbsolutePosition().z;
        ASSERT_EQ(tool.getHookParent(), &board);
        PlanogramChange drag(tool);
        tool.takeOffHook();
        tool.setPosition(tool.getPosition() + Vect3{0, 200, 10});
        EXPECT_TRUE(drag.settle());
        EXPECT_EQ(tool.getHookParent(), &board);
        EXPECT_NEAR(tool.getAbsolutePosition().z, height, 0.1f);

        tool.setSelected(true);
        EXPECT_TRUE(alignSelected(planogram, Edge::Top));
        EXPECT_EQ(tool.getHookParent(), &board);
        destroySOTree(tool);
    }
}

// A tool may stand anywhere along the shelves, and be as long as it likes. Products in the same hand may not.
TEST_F(ShopTest, AProductThatIsDraggedWithAToolStaysOnItsShelf)
{
    const SO& board = shelf(addBay(), 1);
    QorObject& model = makeProductObject(universe, {.texts = {}, .size = {50, 50, 50}});
    model.setUserData("type=tool,propType=DIVIDER");
    SO &tool = put(board, 300, makeProductColumn(model, universe, {})), &item = put(board, 700, 100);
    PlanogramChange drag({&tool, &item});
    item.setPosition(item.getPosition() + Vect3{0, 900, 0});
    EXPECT_TRUE(drag.settle());
    expectSound();
}

TEST_F(ShopTest, WhoMakesRoomForSeveralKeepsHisPlaceAmongTheOthers)
{
    const SO& board = shelf(addBay(2), 1);
    std::vector<SO*> items;
    for (const auto& [place, width] :
         {std::pair{105, 50.0f}, {215, 44.0f}, {491, 123.0f}, {292, 60.0f}, {366, 82.0f}})
        items.push_back(&put(board, static_cast<float>(place), width));
    PlanogramChange change(std::vector(items.begin(), items.begin() + 3));
    for (const auto& [item, way] : {std::pair{0u, 100.0f}, {1u, 108.0f}, {2u, 25.0f}})
        items[item]->setPosition(items[item]->getPosition() + Vect3{0, way, 0});
    change.settle();
    EXPECT_LT(middle(*items[3]), middle(*items[4]));
    expectSound();
}

// Frozen means for the user's hand, not for the shelf on which something stands.
TEST_F(ShopTest, WhatIsFrozenGoesWithItsShelfAndMakesNoRoom)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    SO &frozen = put(board, 500, 100), &other = put(board, 700, 100);
    frozen.setFrozen(true);
    ASSERT_TRUE(rebuildShelf(board, {.depth = 300, .thickness = 30}));
    expectSound();
    EXPECT_EQ(frozen.getHookParent(), &board);
    EXPECT_NEAR(middle(frozen), 500, 0.1f);
    EXPECT_NEAR(frozen.getBox().min.z, board.getBox().max.z, 0.1f);

    PlanogramChange drag(other);
    other.setPosition(other.getPosition() + Vect3{0, -150, 0});
    ASSERT_TRUE(drag.settle());
    EXPECT_NEAR(middle(frozen), 500, 0.1f);
    EXPECT_NEAR(middle(other), 600, 0.1f);

    for (const Mount mount : {Mount::OnPegs, Mount::OnShelf}) {
        ASSERT_TRUE(setProductColumnMount({&frozen}, mount));
        expectSound();
    }
    EXPECT_TRUE(frozen.isFrozen());

    board.setFrozen(true);
    ASSERT_TRUE(rebuildShelf(board, {.thickness = 20}));
    EXPECT_EQ(board.getHookParent(), &bay);
    expectSound();
}

// Or a tick fills the upper ones later, when nobody asks any more what hangs behind them.
TEST_F(ShopTest, ADeeperShelfFillsAllThatStandsOnIt)
{
    SO& board = shelf(addBay(), 1);
    SO& low = put(board, 300, makeColumn(100, 50, 100, ",stackable=1"));
    const SO& high = stack(low, makeColumn(100, 50, 100, ",stackable=1"));
    const int before = countProducts(*low.getObject());
    ASSERT_TRUE(rebuildShelf(board, {.depth = 600}));
    EXPECT_GT(countProducts(*low.getObject()), before);
    EXPECT_EQ(countProducts(*high.getObject()), countProducts(*low.getObject()));
}

// The lower products reach through the board above, and the upper one stands before it.
TEST_F(ShopTest, NobodyOnOthersComesOverABoardWithHisShelf)
{
    const SO& bay = addBay();
    SO& board = shelf(bay, 1);
    ASSERT_TRUE(rebuildShelf(shelf(bay, 2), {.depth = 300}));
    ASSERT_TRUE(rebuildShelf(board, {.distanceFromBack = 200}));
    SO& high = stack(put(board, 300, makeColumn(100, 250, 100, ",stackable=1")),
                     makeColumn(100, 50, 100, ",stackable=1"));
    high.getObject()->setUserDataValue("prodCount", "1");
    fillColumn(*high.getObject());
    fillColumn(*high.getHookParent()->getObject());
    expectSound();
    EXPECT_FALSE(rebuildShelf(board, {.distanceFromBack = 0}));
    expectSound();
    EXPECT_TRUE(rebuildShelf(board, {.distanceFromBack = 180}));
}

TEST_F(ShopTest, AFrozenBayThatIsAppendedStandsBehindTheOthers)
{
    addBay();
    QorUniverse project;
    QorObject& added = project.objects.add("scene");
    makeBay(added, {});
    makeBay(added, {});
    for (SO* const bay : baysOf(added))
        bay->setFrozen(true);
    ASSERT_TRUE(appendProject(planogram, project));
    EXPECT_EQ(baysOf(planogram).size(), 3u);
    EXPECT_TRUE(findBaysInEachOther(planogram).empty());
    EXPECT_NEAR(planogram.getBox().max.y, 3000, 0.1f);
}

// A host may have put it there. The new bay comes nowhere near.
TEST_F(ShopTest, WhoHangsInTheAirFindsRoomWhenABayComes)
{
    SO& item = put(shelf(addBay(), 1), 500, 100);
    item.setPosition(item.getPosition() - Vect3{0, 800, 0});
    ASSERT_LT(middle(item), 0);
    PlanogramChange change(planogram);
    makeBay(planogram, {});
    EXPECT_TRUE(change.settle());
    expectSound();
}

TEST_F(ShopTest, EachBayOfARowCanLeaveIt)
{
    struct Case {
        const char* name;
        std::size_t bay;
        Vect3 way;
        float angle;
        float rowEnd; // where the others end then
    };
    const Case cases[] = {
        {"the first one, pulled forward", 0, {200, 0, 0}, 0, 3000},
        {"and a little to the right", 0, {200, 30, 0}, 0, 3030},
        {"the middle one, pulled forward", 1, {200, 0, 0}, 0, 3000},
        {"and a little to the left", 1, {200, -30, 0}, 0, 3000},
        {"far away", 1, {3000, 0, 0}, 0, 2000},
        {"turned to the left", 1, {}, 0.5f, 3132},
        {"turned to the right", 1, {}, -0.5f, 3070},
        {"turned across", 1, {}, Pi / 2, 2905},
        {"the last one, turned", 2, {}, 0.5f, 2000},
    };
    for (int i = 0; i < 3; ++i) {
        const SO& bay = addBay();
        put(shelf(bay, 1), middle(bay), 100);
        put(shelf(bay, 2), middle(bay) + 400, 100);
    }
    const WorkSOs bays = baysOf(planogram);
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        SO& bay = *bays[test.bay];
        PlanogramChange change(bay);
        bay.getObject()->setUserDataValue("free", "1");
        bay.setPosition(bay.getPosition() + test.way);
        bay.setOrientation({test.angle, 0, 0});
        ASSERT_TRUE(change.settle());
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(findBaysInEachOther(planogram).empty());
            expectSound();
            float rowEnd = 0;
            for (const SO* const other : baysOf(planogram, Bays::InRow))
                rowEnd = std::max(rowEnd, computeBayBox(*other).max.y);
            EXPECT_NEAR(rowEnd, test.rowEnd, 3);
            ASSERT_TRUE(PlanogramChange::lineUp(planogram));
        }
        bay.getObject()->setUserDataValue("free", "0");
        bay.setPosition({0, 1000 * static_cast<float>(test.bay) + 499, bay.getPosition().z});
        lineUpBays(planogram);
        ASSERT_EQ(baysOf(planogram), bays);
    }
}

// A product that reaches over from the row to a free bay leaves no gap behind that.
TEST_F(ShopTest, WhatReachesOverToAFreeBayMovesNoOther)
{
    addBay();
    SO &free = addBay(), &last = addBay();
    free.getObject()->setUserDataValue("free", "1");
    free.setPosition(free.getPosition() + Vect3{100, 0, 0});
    const SO& item = put(shelf(last, 1), 2040, 100);
    ASSERT_TRUE(PlanogramChange::lineUp(planogram));
    EXPECT_NEAR(item.getBox().min.y, 1990, 0.1f);
    EXPECT_NEAR(computeBayBox(last).min.y, 2000, 0.1f);

    const SO& deep = put(shelf(free, 1), 1940, makeColumn(100, 100, 700, ",target=2"));
    PlanogramChange turn(free);
    free.setOrientation({0.2f, 0, 0});
    ASSERT_TRUE(turn.settle());
    ASSERT_GT(deep.getBox().max.y, computeBayBox(free).max.y);
    EXPECT_NEAR(computeBayBox(last).min.y, deep.getBox().max.y, 0.3f);
}

TEST_F(ShopTest, TheRowMakesRoomForADeeperShelfOfATurnedBay)
{
    addBay();
    SO &turned = addBay(), &last = addBay();
    PlanogramChange turn(turned);
    turned.getObject()->setUserDataValue("free", "1");
    turned.setOrientation({Pi / 2, 0, 0});
    ASSERT_TRUE(turn.settle());
    for (const float depth : {600.0f, 300.0f, 400.0f}) {
        ASSERT_TRUE(rebuildShelf(shelf(turned, 1), {.depth = depth}));
        EXPECT_TRUE(findBaysInEachOther(planogram).empty());
        EXPECT_NEAR(computeBayBox(last).min.y, computeBayBox(turned).max.y, 0.3f);
    }
}

// A shelf has many hooks, and the nearest one may be another.
TEST_F(ShopTest, WhoComesBackHangsAsBefore)
{
    SO& item = put(shelf(addBay(), 1), 500, 100);
    item.setPosition(item.getPosition() + Vect3{0, 160, 0});
    const Vect3 position = item.getPosition(), place = item.getAbsolutePosition();
    const ParentHookReference* const hook = item.getAssociation()->parentHook.get();
    PlanogramChange change(item);
    item.takeOffHook();
    item.setPosition(place);
    ASSERT_TRUE(change.settle());
    EXPECT_EQ(item.getAssociation()->parentHook.get(), hook);
    EXPECT_EQ(item.getPosition(), position);
}

TEST_F(ShopTest, AProductThatStaysWhileItsBayMovesIsNotTakenAlong)
{
    SO &bay = addBay(), &item = put(shelf(bay, 1), 500, 100);
    PlanogramChange change(item);
    bay.setPosition(bay.getPosition() + Vect3{0, 200, 0});
    item.setPosition(item.getPosition() - Vect3{0, 200, 0});
    change.tidy();
    EXPECT_NEAR(middle(item), 500, 0.1f);
}

TEST_F(ShopTest, ABayStandsWhereItsPegsReachIntoNoBoard)
{
    SO &bay = addBay(), &moved = addBay(), &board = shelf(bay, 1);
    board.setPosition(board.getPosition() + Vect3{0, 0, 60}); // no board of the other one lies so high
    moved.getObject()->setUserDataValue("free", "1");
    moved.setOrientation({Pi, 0, 0});
    moved.setPosition({2000, 500, moved.getPosition().z});
    QorObject& column = makeColumn(100, 100, 700);
    setProductColumnMount(column, Mount::OnPegs);
    SO& item = *planogram.createSO(&column);
    item.setPosition({1500, 500, board.getBox().center().z - 50});
    ASSERT_TRUE(hookTo(item, moved));
    ASSERT_TRUE(seat(item));
    PlanogramChange change(moved);
    moved.setPosition(moved.getPosition() + Vect3{-1050, 0, 0});
    ASSERT_TRUE(standInEachOther(item, board));
    ASSERT_TRUE(change.settle());
    expectSound();
}

// The user may put it there.
TEST_F(ShopTest, NobodyPushesATallProductIntoABoard)
{
    SO &first = addBay(3), &second = addBay();
    ASSERT_TRUE(moveShelf(shelf(first, 1), {0, 0, 600}, {}));
    const SO& base = shelf(first, 0);
    SO &tall = put(base, 940, makeColumn(100, 400)), &low = put(base, 840, 100);
    SO& item = put(base, 600, 100);
    ASSERT_LT(shelf(second, 1).getBox().min.z, tall.getBox().max.z);
    PlanogramChange drag(item);
    item.setPosition(item.getPosition() + Vect3{0, 200, 0});
    ASSERT_TRUE(drag.settle());
    EXPECT_FALSE(standInEachOther(tall, shelf(second, 1)));
    expectSound();
    EXPECT_NEAR(middle(tall), 950, 0.3f);
    EXPECT_NEAR(middle(low), 850, 0.3f);

    PlanogramChange byHand(tall);
    tall.setPosition(tall.getPosition() + Vect3{0, 300, 0});
    EXPECT_TRUE(byHand.settle());
    SO& board = shelf(second, 1);
    EXPECT_TRUE(standInEachOther(tall, board));

    const float upperSide = board.getBox().max.z;
    const ShelfChange thicker{.thickness = 40, .position = board.getPosition() - Vect3{0, 0, 30}};
    EXPECT_TRUE(rebuildShelf(board, thicker)) << "it reaches through that as it did before";
    EXPECT_NEAR(board.getBox().max.z, upperSide, 0.1f);
    expectSound();
}

// As a product does that two planograms of a scene show.
TEST_F(ShopTest, AColumnOfSeveralPlanogramsChangesInAllOfThem)
{
    QorObject& tin = makeColumn(100, 110, 100, ",stackable=1");
    put(shelf(addBay(), 1), 300, tin);
    QorObject& second = universe.objects.add("second");
    makeBay(second, {});
    lineUpBays(second);
    const SO &bay = *baysOf(second).front(), &board = shelf(bay, 1);
    const auto putThere = [&](QorObject& column, const Vect3& place) {
        SO& item = *second.createSO(&column);
        item.setPosition(place);
        EXPECT_TRUE(hookToNearest(item));
        return &item;
    };
    SO& low = *putThere(tin, {board.getBox().max.x, 300, board.getBox().max.z});
    SO& high =
        *putThere(makeColumn(100, 110, 100, ",stackable=1"), low.getAbsolutePosition() + Vect3{0, 0, 110});
    ASSERT_EQ(high.getHookParent(), &low);
    ASSERT_TRUE(standsThroughBoard(second, high)) << "as files have them";
    PlanogramChange change(tin.getSOsShowingThis());
    tin.setUserDataValue("prodCount", "1");
    EXPECT_TRUE(change.settle());
    destroySOTree(high);

    ASSERT_TRUE(setProductColumnMount({productColumnsOf(planogram).front()}, Mount::OnPegs));
    EXPECT_EQ(low.getHookParent(), &bay);
    EXPECT_EQ(findFault(second), "");
    expectSound();
}

} // namespace
} // namespace qorin
