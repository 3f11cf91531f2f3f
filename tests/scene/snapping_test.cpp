#include "core/angles.h"
#include "scene/snapping.h"
#include "tests/dice.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

class SnappingTest : public SceneTest {
protected:
    SnappingTest()
    {
        low.setPosition({0, 0, 0});
        high.setPosition({0, 0, 10});
        foot.setPosition({0, 0, -1});
        shelf.setPosition({50, 0, 0});
    }

    QorObject& shop = addObject("Shop");
    QorObject& shelfObject = addObject("Shelf");
    QorObject& productObject = addObject("Product");
    ParentHookReference& low = shelfObject.newParentHook();
    ParentHookReference& high = shelfObject.newParentHook();
    ChildHookReference& foot = productObject.newChildHook();
    SO& shelf = *shop.createSO(&shelfObject);
    SO& product = *shop.createSO(&productObject);
};

TEST_F(SnappingTest, FindsTheNearestHookThatFits)
{
    const auto nearest = [&](const Vect3& point, const Vect3& weights = {1, 1, 1}) {
        return findSnapTarget(shelf, productObject, point, weights)->parentHook;
    };
    EXPECT_EQ(nearest({50, 0, 4}), &low);
    EXPECT_EQ(nearest({50, 0, 6}), &high);
    EXPECT_EQ(nearest({50, 0, 6}, {1, 1, 0}), &low); // the first of two that are equally near
    high.setParameter(5);
    EXPECT_EQ(nearest({50, 0, 6}), &low);
    low.setClass(1);
    EXPECT_EQ(nearest({50, 0, 4}), &high);
    high.setParameter(1e20f);
    EXPECT_FALSE(findSnapTarget(shelf, productObject, {}, {1, 1, 1}));
    high.setParameter(0);
    high.setClass(1);
    EXPECT_FALSE(findSnapTarget(shelf, productObject, {}, {1, 1, 1}));
}

TEST_F(SnappingTest, AProductComesToRestOnTheShelf)
{
    SO& farShelf = *shop.createSO(&shelfObject);
    farShelf.setPosition({-500, 0, 0});
    product.setPosition({52, 3, 9});
    ASSERT_TRUE(snapToNearestParent(product, {1, 1, 1}));
    EXPECT_EQ(product.getHookParent(), &shelf);
    EXPECT_EQ(product.getAssociation()->parentHook, &high);
    // Its foot stands where the product was, a hair above the hook's plane.
    expectNear(Vect3{0, 0, -1} * product.getMatrix(), {52, 3, 10.01f});

    EXPECT_FALSE(snapToNearestParent(product, {1, 1, 1}, [](const SO&, const QorObject&) { return false; }));
    EXPECT_EQ(product.getHookParent(), nullptr);
    expectNear(Vect3{0, 0, -1} * product.getMatrix(), {52, 3, 10.01f});
}

// Most of them are never asked, but the answer is that of a walk through all: the first of the nearest.
// In metres, a hundredth would be seen; and a shelf may be enlarged.
TEST_F(SnappingTest, ASmallProductRestsLower)
{
    productObject.setShape(&addBox("Product"));
    product.setSize(0.1f);
    for (const float size : {1.0f, 4.0f}) {
        shelf.setSize(size);
        ASSERT_TRUE(snapToNearestParent(product, {1, 1, 1}));
        const float gap = product.getBox().min.z -
                          (product.getAssociation()->parentHook->getPosition() * shelf.getMatrix()).z;
        EXPECT_GT(gap, 1e-4f);
        EXPECT_LT(gap, 0.01f * product.getBox().size().z);
    }
}

TEST_F(SnappingTest, FindsTheNearestOfThousands)
{
    Dice dice;
    const auto anywhere = [&] { // often in one place
        return Vect3{float(dice.below(30)), float(dice.below(30)), 20 * float(dice.below(2))};
    };
    QorObject& cheap = addObject("Cheap");
    cheap.newParentHook().setParameter(-3);
    for (int i = 0; i < 3000; ++i)
        shop.createSO(i % 100 == 0 ? &cheap
                      : i % 3 == 0 ? &shelfObject
                                   : &productObject)
            ->setPosition(anywhere() + Vect3{0, float(i / 500) * 20, 0});
    const Vect3 weights{0.5f, 1, 1};
    for (int i = 0; i < 300; ++i) {
        const Vect3 point = anywhere() + Vect3{0, float(dice.below(100)), 0};
        std::optional<NearestParent> first;
        for (SO& parent : shop.getSOs())
            if (const auto hooks = findSnapTarget(parent, productObject, point, weights);
                hooks && (!first || hooks->distance < first->hooks.distance))
                first = {&parent, *hooks};
        const auto found = findNearestParent(shop, productObject, point, weights);
        ASSERT_TRUE(found);
        ASSERT_EQ(found->parent, first->parent);
        ASSERT_EQ(found->hooks.parentHook, first->hooks.parentHook);
    }
}

TEST_F(SnappingTest, AHungInstanceCanBePutAtAPoint)
{
    low.setOrientation({Pi / 2, 0, 0});
    foot.setOrientation({0, 0, 1});
    product.attachTo(shelf, low, foot);
    setPositionAt(product, {60, 1, 2}, false);
    expectNear(product.getMatrix().origin, {60, 1, 2}, 1e-4f);
    setPositionAt(product, {60, 1, 2}, true);
    expectNear(foot.getPosition() * product.getMatrix(), {60, 1, 2}, 1e-4f);
}

TEST_F(SnappingTest, HotItemsAreFoundByTheirPlace)
{
    HotSpot& spot = shelfObject.newHotSpot();
    spot.setPosition({3, 4, 0});
    EXPECT_EQ(shelfObject.findHotSpotNear({}, 5), &spot);
    EXPECT_EQ(shelfObject.findHotSpotNear({}, 4.9f), nullptr);
    HotSegment& edge = shelfObject.newHotSegment();
    edge.setEnd({10, 0, 0});
    EXPECT_EQ(shelfObject.findHotSegmentNear({9, 0, 0}, {1, 0, 0}, 1), &edge);
    EXPECT_EQ(shelfObject.findHotSegmentNear({1, 0, 0}, {1, 0, 0}, 1), nullptr);
}

TEST_F(SnappingTest, HotSpotsMeetSpotsFirstAndThenSegments)
{
    productObject.newHotSpot();
    shelfObject.newHotSpot().setPosition({1, 0, 0});
    HotSegment& edge = shelfObject.newHotSegment();
    edge.setStart({0, 5, 0});
    edge.setEnd({10, 5, 0});
    product.setPosition({52, 4, 0});
    expectNear(*snapToHotSpots(product, 10), {-1, -4, 0});
    expectNear(*snapToHotSpots(product, 1), {0, 1, 0});
    product.setPosition({70, 4, 0});
    EXPECT_FALSE(snapToHotSpots(product, 1));
}

} // namespace
} // namespace qorin
