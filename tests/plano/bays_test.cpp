#include "core/angles.h"
#include "plano/custom_bay.h"
#include "plano/free_room.h"
#include "plano/measure_bay.h"
#include "plano/plano_prefs.h"
#include "plano/planogram_change.h"
#include "plano/shelf_geometry.h"
#include "tests/plano/shop.h"

namespace qorin {
namespace {

std::vector<float> undersidesOf(const SO& bay)
{
    std::vector<float> heights;
    for (const SO* const shelf : shelvesOf(bay))
        heights.push_back(std::round(shelf->getBox().min.z * 100) / 100);
    return heights;
}

long productHooksOf(const SO& shelf)
{
    const auto& hooks = shelf.getObject()->getParentHooks();
    return std::count_if(hooks.begin(), hooks.end(), [](const ParentHookReference& hook) {
        return hook.getClass() == plano_hook::Product;
    });
}

TEST_F(ShopTest, BaysStandSideBySideUnlessTheyAreFree)
{
    BayDesign wide;
    wide.bayWidth = 1250;
    SO &first = addBay(), &second = addBay(wide), &third = addBay();
    EXPECT_EQ(undersidesOf(first), (std::vector<float>{720, 510, 300, 0}));
    EXPECT_EQ(productHooksOf(shelf(first, 1)), 10);
    const auto places = [&] { return std::vector{middle(first), middle(second), middle(third)}; };
    EXPECT_EQ(places(), (std::vector<float>{500, 1625, 2750}));

    second.getObject()->setUserDataValue("free", "1");
    second.setPosition({3000, 0, second.getPosition().z});
    second.setOrientation({Pi / 2, 0, 0});
    lineUpBays(planogram);
    EXPECT_EQ(places(), (std::vector<float>{500, 0, 1500}));
    EXPECT_NEAR(second.getAbsoluteOrientation().x, Pi / 2, 1e-5f);

    // Dropped to the left of the first one.
    third.setPosition({0, 100, third.getPosition().z});
    lineUpBays(planogram);
    EXPECT_EQ(places(), (std::vector<float>{1500, 0, 500}));
}

// Boards that reach over one side of their bay keep the next one away on that side.
TEST_F(ShopTest, BaysMakeRoomForABoardThatReachesOver)
{
    SO &first = addBay(), &second = addBay(), &board = shelf(first, 1);
    for (const float offset : {260.0f, -260.0f}) {
        SCOPED_TRACE(offset);
        ShelfChange change;
        change.lateralOffset = offset;
        ASSERT_TRUE(rebuildShelf(board, change));
        EXPECT_TRUE(findBaysInEachOther(planogram).empty());
        EXPECT_NEAR(middle(second) - middle(first), offset > 0 ? 1260 : 1000, 0.1f);
        EXPECT_NEAR(computeBayBox(first).min.y, 0, 0.1f);
        SO& last = put(board, board.getBox().max.y - 50, 100);
        SO& next = put(shelf(second, 1), second.getBox().min.y + 50, 100);
        ASSERT_TRUE(seat(last) && seat(next));
        ASSERT_TRUE(PlanogramChange::lineUp(planogram));
        expectSound();
        destroySOTree(last);
        destroySOTree(next);
    }
}

// Nor does what stands on it.
TEST_F(ShopTest, AShelfGoesIntoNothingElse)
{
    SO &bay = addBay(), &free = addBay(), &board = shelf(bay, 2);
    free.getObject()->setUserDataValue("free", "1");
    free.setPosition(free.getPosition() + Vect3{0, 100, 0});
    put(board, 500, makeColumn(100, 150));
    put(shelf(bay, 1), 500, makeColumn(100, 150));
    put(shelf(bay, 3), 500, makeColumn(100, 150));
    const Box3 before = board.getBox();
    struct Case {
        const char* name;
        ShelfChange change;
        float tilt;
        bool hasRoom;
    };
    for (const Case& test :
         {Case{"up to a bay that stands free", {.lateralOffset = 90}, 0, true},
          {"into it", {.lateralOffset = 110}, 0, false},
          {"down to a product", {.thickness = 50, .position = Vect3{0, 0, 470}}, 0, true},
          {"into it", {.thickness = 70, .position = Vect3{0, 0, 450}}, 0, false},
          {"up, and its own product into the next shelf", {.position = Vect3{0, 0, 580}}, 0, false},
          {"tilted, and its edge into one", {}, 0.15f, true},
          {"tilted, and its product into another one", {}, -0.5f, false}}) {
        SCOPED_TRACE(test.name);
        const Vect3 place = board.getPosition();
        EXPECT_EQ(test.tilt == 0 ? rebuildShelf(board, test.change)
                                 : moveShelf(board, place, {0, test.tilt, 0}),
                  test.hasRoom);
        expectSound();
        EXPECT_EQ(vectorsNear(board.getBox().min, before.min, 0.1f), !test.hasRoom);
        ASSERT_TRUE(moveShelf(board, place, {}));
        ASSERT_TRUE(rebuildShelf(board, {.thickness = 10, .lateralOffset = 0, .position = Vect3{0, 0, 510}}));
    }
}

TEST_F(ShopTest, BaysMakeRoomForANewShelfToo)
{
    BayDesign narrow;
    narrow.bayWidth = 600;
    const SO &wide = addBay(), &bay = addBay(narrow), &last = addBay();
    ASSERT_TRUE(moveShelf(shelf(last, 1), {0, 0, 400}, {}));
    SO& board = *planogram.duplicateSO(shelf(wide, 1));
    board.setPosition({0, middle(bay), 0});
    ASSERT_TRUE(hangShelf(board, 405));
    EXPECT_EQ(board.getHookParent(), &bay);
    EXPECT_NEAR(middle(last) - middle(bay), 1000, 0.1f);
    expectSound();
}

// As a file may have it.
TEST_F(ShopTest, WhatIsInEachOtherAlreadyHoldsNoBay)
{
    SO &first = addBay(), &free = addBay();
    free.getObject()->setUserDataValue("free", "1");
    free.setPosition(free.getPosition() + Vect3{500, -500, 0});
    put(shelf(first, 1), 800, 100);
    put(shelf(free, 1), 800, makeColumn(100, 100, 800));
    ASSERT_EQ(findBaysInEachOther(planogram).size(), 1u);
    EXPECT_TRUE(PlanogramChange::lineUp(planogram));
}

// A host may change bays one by one, and ask for the row afterwards.
TEST_F(ShopTest, TheRowClosesUpAndStandsStraightAgain)
{
    addBay();
    SO &gone = addBay(), &turned = addBay(), &last = addBay();
    destroySOTree(gone);
    ASSERT_TRUE(PlanogramChange::lineUp(planogram));
    EXPECT_NEAR(computeBayBox(last).min.y, 2000, 0.1f);

    turned.setOrientation({Pi, 0, 0}); // where it is
    ASSERT_TRUE(PlanogramChange::lineUp(planogram));
    EXPECT_EQ(turned.getOrientation(), Vect3());
}

TEST_F(ShopTest, WhatHasStoodOnABayThatGoesFindsRoom)
{
    const SO& first = addBay();
    SO& second = addBay();
    ASSERT_TRUE(seat(put(shelf(first, 1), 990, 100)));
    destroySOTree(second);
    EXPECT_TRUE(PlanogramChange::lineUp(planogram));
    expectSound();
}

TEST_F(ShopTest, WhatHangsOnTwoBacksStaysUntilTheyComeApart)
{
    BayDesign design;
    design.bayBackHorizMargins = 0; // else there is a slit between them
    SO &bay = addBay(design), &next = addBay(design);
    QorObject& column = makeColumn(300);
    setProductColumnMount(column, Mount::OnPegs);
    SO& item = *planogram.createSO(&column);
    item.setPosition({100, 1000, 450});
    ASSERT_TRUE(hookTo(item, bay));
    ASSERT_TRUE(PlanogramChange::lineUp(planogram));
    EXPECT_NEAR(middle(item), 1000, 0.1f);

    PlanogramChange change(next);
    next.getObject()->setUserDataValue("free", "1");
    next.setPosition(next.getPosition() + Vect3{0, 500, 0});
    ASSERT_TRUE(change.settle());
    EXPECT_NEAR(item.getBox().max.y, computeBayBox(bay).max.y, 0.1f);
    expectSound();
}

TEST_F(ShopTest, WhoHasNoRoomOnHisShelfHoldsNoBay)
{
    SO &first = addBay(), &second = addBay(), &board = shelf(first, 1);
    BayDesign withSides;
    withSides.lateralSides = true;
    const SO& third = addBay(withSides);
    for (int i = 0; i < 9; ++i)
        put(board, 50 + 100 * static_cast<float>(i), 100);
    const SO& last = put(board, 975, 150);
    put(shelf(third, 1), 2100, 100);
    destroySOTree(second);
    EXPECT_TRUE(PlanogramChange::lineUp(planogram));
    EXPECT_NEAR(computeBayBox(third).min.y, 1000, 0.1f);
    EXPECT_EQ(last.getHookParent()->getHookParent(), &first);
    expectSound();
}

// Products may have become larger in their own files.
TEST_F(ShopTest, AnOverfullShelfHoldsNoOther)
{
    SO &first = addBay(), &second = addBay(), &board = shelf(addBay(), 2);
    shelf(first, 1).getObject()->setUserDataValue("MaxFacings", "20"); // so that it joins no other
    for (int i = 0; i < 10; ++i)
        put(shelf(first, 1), 51 + 102 * static_cast<float>(i), 102);
    put(shelf(second, 1), 1990, 100); // between two bays
    EXPECT_TRUE(moveShelf(board, board.getPosition() + Vect3{0, 0, 20}, {}));
    EXPECT_TRUE(rebuildShelf(board, {.width = 1300}));
    EXPECT_TRUE(PlanogramChange::lineUp(planogram));
}

TEST_F(ShopTest, ProductsStayOnAShelfThatChanges)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    SO &left = put(board, 100, 100), &right = put(board, 900, 100);
    ShelfChange change;
    change.thickness = 30;
    change.frontMargin = 20;
    change.width = 600;
    ASSERT_TRUE(rebuildShelf(board, change));
    EXPECT_EQ(board.getBox().size(), (Vect3{400, 600, 30}));
    EXPECT_EQ(board.getHookParent(), &bay);
    expectSound();
    EXPECT_NEAR(middle(left), 250, 0.1f);
    EXPECT_NEAR(middle(right), 750, 0.1f);
    EXPECT_NEAR(left.getBox().max.x, board.getBox().max.x - 20, 0.1f);

    change.width = 150;
    EXPECT_FALSE(rebuildShelf(board, change));
    EXPECT_EQ(board.getBox().size().y, 600);
    EXPECT_NEAR(middle(left), 250, 0.1f);
    expectSound();

    // Who is there already may stay, and the base remains one.
    change = {};
    change.maxFacings = 1;
    ASSERT_TRUE(rebuildShelf(board, change));
    EXPECT_EQ(productColumnCount(board), 2);
    SO& base = shelf(bay, 0);
    ASSERT_TRUE(rebuildShelf(base, change));
    EXPECT_EQ(base.getObject()->getUserData(), "type=BayBase,MaxFacings=1");
    EXPECT_TRUE(base.getObject()->findParentHook(plano_hook::BaseTop));
}

TEST_F(ShopTest, AShelfOfAnotherModelChangesHereOnly)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    QorUniverse library;
    QorObject& model = library.objects.add("Board", board.getObject());
    board.setObject(&model);
    ASSERT_TRUE(board.attachTo(bay, *bay.getObject()->findParentHook(plano_hook::Shelf),
                               *model.findChildHook(plano_hook::Shelf)));
    ShelfChange change;
    change.depth = 300;
    ASSERT_TRUE(rebuildShelf(board, change));
    EXPECT_EQ(board.getObject()->getUniverse(), &universe);
    EXPECT_EQ(library.objects.count(), 1u);
}

TEST_F(ShopTest, AShelfThatChangesKeepsItsPlaceInATurnedBay)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    bay.getObject()->setUserDataValue("free", "1");
    bay.setOrientation({Pi / 6, 0, 0});
    SO& item = put(board, middle(board), 100);
    const Mat4 place = board.getMatrix();
    ShelfChange change;
    change.frontMargin = 20;
    ASSERT_TRUE(rebuildShelf(board, change));
    EXPECT_TRUE(vectorsNear(board.getMatrix().linear.x, place.linear.x, 1e-5f));
    EXPECT_TRUE(vectorsNear(board.getMatrix().origin, place.origin, 0.01f));
    EXPECT_EQ(item.getHookParent(), &board);
    expectSound();
}

// A bay that is measured tells how to build the same again.
TEST_F(ShopTest, TheNextBayCanBeLikeAnyOther)
{
    using V = PlanoValues;
    PlanoPrefs wanted;
    wanted.set(&V::bayWidth, 120);
    wanted.set(&V::nrOfShelves, 5);
    wanted.set(&V::productsFrontMargin, 3);
    wanted.set(&V::baseDepth, 50);
    wanted.set(&V::lateralSides, true);
    wanted.set(&V::showcase, true);
    wanted.set(&V::showcaseHeight, 150);
    wanted.set(&V::showcaseFrontMargin, 2);
    wanted.set(&V::shelvesCol, {0.5f, 0.25f, 0});
    wanted.set(&V::bayName, "Tea, coffee");
    for (const bool hasBase : {true, false}) {
        wanted.set(&V::base, hasBase);
        wanted.set(&V::showcase, hasBase);
        const SO& bay = addBay(wanted.getBayDesign());
        PlanoPrefs measured;
        ASSERT_TRUE(prefsFromBay(bay, measured));
        const int version = measured.getVersion();
        ASSERT_TRUE(prefsFromBay(bay, measured));
        EXPECT_EQ(measured.getVersion(), version);
        const BayDesign before = wanted.getBayDesign(), after = measured.getBayDesign();
        EXPECT_NEAR(after.bayWidth, before.bayWidth, 0.01f);
        EXPECT_NEAR(after.totalHeight(), before.totalHeight(), 0.02f);
        EXPECT_NEAR(after.totalWidth(), before.totalWidth(), 0.01f);
        EXPECT_NEAR(after.deltaShelfHeight, before.deltaShelfHeight, 0.01f);
        EXPECT_NEAR(after.productsFrontMargin, before.productsFrontMargin, 0.01f);
        EXPECT_EQ(after.shelvesCol, before.shelvesCol);
        EXPECT_EQ(after.nrOfShelves, before.nrOfShelves);
        EXPECT_EQ(after.bayName, "Tea, coffee");
        EXPECT_EQ(after.base, hasBase);
        EXPECT_EQ(after.showcase, hasBase);
        EXPECT_NEAR(after.showcaseFrontMargin, hasBase ? before.showcaseFrontMargin : 0, 0.02f);
    }
    EXPECT_FALSE(prefsFromBay(shelf(*baysOf(planogram).front(), 0), wanted));
}

TEST_F(ShopTest, AModelOfABayBringsItsShelves)
{
    QorObject& model = universe.objects.add("model");
    model.setUserData(
        "shelfWidth=80,shelfDepth=30,frontMargin=2,topHeight=10,shelvesPos=20/60,shelvesDepth=40,"
        "shelvesWidth=80/70,shelvesBackMargin=5");
    makeBay(planogram, readCustomBay(model), &model);
    const SO& bay = *baysOf(planogram).front();
    const SO &low = shelf(bay, 0), &high = shelf(bay, 1);
    EXPECT_NEAR(low.getBox().max.z, 199.9f, 0.01f);
    EXPECT_NEAR(high.getBox().max.z, 599.9f, 0.01f);
    EXPECT_EQ(low.getBox().size().x, 400);
    EXPECT_EQ(high.getBox().size().y, 700);
    EXPECT_NEAR(mountBackOffset(low), 50, 0.01f);
    EXPECT_TRUE(low.getObject()->hasFlag(QorObject::Hidden));
}

} // namespace
} // namespace qorin
