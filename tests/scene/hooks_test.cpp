#include "core/angles.h"
#include "scene/qor_animation.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

// A bay with a shelf on its hook, and a product on the shelf's.
class HooksTest : public SceneTest {
protected:
    HooksTest()
    {
        shelfPlace.setPosition({0, 0, 10});
        shelfPlace.setOrientation({Pi / 2, 0, 0});
        productPlace.setPosition({1, 0, 0});
        shelf.attachTo(bay, shelfPlace, shelfHook);
        product.attachTo(shelf, productPlace, productHook);
    }

    static Vect3 origin(const SO& instance) { return instance.getMatrix().origin; }

    QorObject& shop = addObject("Shop");
    QorObject& bayObject = addObject("Bay");
    QorObject& shelfObject = addObject("Shelf");
    QorObject& productObject = addObject("Product", &addBox("Box"));
    ParentHookReference& shelfPlace = bayObject.newParentHook();
    ChildHookReference& shelfHook = shelfObject.newChildHook();
    ParentHookReference& productPlace = shelfObject.newParentHook();
    ChildHookReference& productHook = productObject.newChildHook();
    SO& bay = *shop.createSO(&bayObject);
    SO& shelf = *shop.createSO(&shelfObject);
    SO& product = *shop.createSO(&productObject);
};

TEST_F(HooksTest, WhatHangsFollows)
{
    expectNear(origin(product), {0, 1, 10});
    bay.setPosition({100, 0, 0});
    expectNear(origin(product), {100, 1, 10});
    shelfPlace.setPosition({0, 0, 20});
    expectNear(origin(product), {100, 1, 20});
    product.setPosition({0, 5, 0});
    expectNear(origin(product), {95, 1, 20});
}

TEST_F(HooksTest, AHookMayHoldAnAxis)
{
    product.setPosition({7, 2, 0});
    productHook.setXMoves(false);
    expectNear(origin(product), {-2, 1, 10});
    expectNear(product.getPosition(), {7, 2, 0});
}

TEST_F(HooksTest, NothingHangsOnItself)
{
    EXPECT_FALSE(bay.attachTo(product, productPlace, shelfHook));
    EXPECT_FALSE(bay.attachAsStored(bay, shelfPlace, shelfHook));
    EXPECT_TRUE(product.hangsOn(bay));
    EXPECT_FALSE(bay.hangsOn(product));
}

TEST_F(HooksTest, HooksFitByClassAndAnExclusiveOneHoldsOne)
{
    SO& other = *shop.createSO(&productObject);
    productHook.setClass(3);
    EXPECT_FALSE(other.attachTo(shelf, productPlace, productHook));
    productPlace.setClass(3);
    productPlace.setExclusive(true);
    EXPECT_FALSE(other.attachTo(shelf, productPlace, productHook));
    SO& secondShelf = *shop.createSO(&shelfObject);
    EXPECT_TRUE(secondShelf.hooksFit(productPlace, productHook));
    product.detachFromParent();
    EXPECT_TRUE(other.attachTo(shelf, productPlace, productHook));
}

TEST_F(HooksTest, DetachingKeepsTheWorldPlacement)
{
    bay.setSize(2);
    bay.setScales({1, -1, 1});
    product.setAnchor({1, 2, 3});
    for (const Vect3& scales : {Vect3{1, 2, 0.5f}, Vect3{0, 2, 1}, Vect3{1, 2, 0}, Vect3{0, 0, 3}}) {
        product.setPosition({});
        product.setOrientation({0.4f, 0.2f, -0.7f});
        product.setScales(scales);
        const Mat4 before = product.getMatrix();
        product.detachFromParent();
        EXPECT_EQ(product.getAssociation(), nullptr);
        for (const Vect3& point : UnitBox.corners())
            expectNear(point * product.getMatrix(), point * before, 1e-4f);
        product.attachTo(shelf, productPlace, productHook);
    }
}

TEST_F(HooksTest, TheAbsolutePlacementIsTheOneThatDetachingLeaves)
{
    bay.setPosition({100, 0, 0});
    for (const Vect3& scales : {Vect3{1, 1, 1}, Vect3{2, -3, 1}, Vect3{1, 1, 0}}) {
        product.setScales(scales);
        product.setOrientation({0, 0, 0.5f});
        product.setPosition({3, 0, 0});
        product.attachTo(shelf, productPlace, productHook);
        expectNear(product.getAbsolutePosition(), {100, 4, 10}, 1e-4f);
        expectNear(product.getAbsoluteOrientation(), {Pi / 2, 0, 0.5f});
        product.detachFromParent();
        expectNear(product.getPosition(), {100, 4, 10}, 1e-4f);
        expectNear(product.getOrientation(), {Pi / 2, 0, 0.5f});
    }
}

TEST_F(HooksTest, DestroyingTakesWhatHangsAndWhatNothingShows)
{
    SO& other = *shop.createSO(&bayObject);
    destroySOTree(shelf);
    EXPECT_EQ(shop.getSOs().getFirst(), &bay);
    EXPECT_EQ(shop.getSOs().getLast(), &other);
    EXPECT_EQ(universe.objects.findName("Shelf"), nullptr);
    EXPECT_EQ(universe.objects.findName("Product"), nullptr);
    destroySOTree(bay);
    EXPECT_EQ(universe.objects.findName("Bay"), &bayObject);
}

TEST_F(HooksTest, InstancesHangOnlyOnNeighboursInTheirObject)
{
    // What is in a shelf cannot hang on that shelf, whose place is one in the shop.
    SO& inside = *shelfObject.createSO(&productObject);
    EXPECT_FALSE(inside.attachTo(shelf, productPlace, productHook));
    EXPECT_FALSE(inside.attachAsStored(shelf, productPlace, productHook));
    EXPECT_EQ(inside.getHookParent(), nullptr);
}

TEST_F(HooksTest, WhatHangsHasANewVersionAfterEachMove)
{
    for (float place = 1; place < 4; ++place) {
        const auto id = product.getChangeId();
        bay.setPosition({place, 0, 0});
        EXPECT_NE(product.getChangeId(), id);
    }
}

TEST_F(HooksTest, RemovingAnythingInTheChainLeavesTheRestInPlace)
{
    const Vect3 place = origin(product);
    shelf.releaseHookAssociations();
    EXPECT_EQ(shop.getSOs().count(), 2u);
    EXPECT_EQ(product.getHookParent(), nullptr);
    expectNear(origin(product), place);
}

TEST_F(HooksTest, WhatIsAnimatedStaysInPlaceToo)
{
    universe.animation.setRecording(true);
    product.setPosition({0, 7, 0}, &universe.animation);
    universe.animation.setRecording(false);
    const Vect3 place = origin(product);
    shelf.releaseHookAssociations();
    universe.animation.refreshAll();
    expectNear(origin(product), place);
}

TEST_F(HooksTest, RemovingAHookLeavesWhatHungInPlace)
{
    const Vect3 place = origin(product);
    shelfObject.removePoint(productPlace);
    EXPECT_EQ(product.getHookParent(), nullptr);
    expectNear(origin(product), place);
    bay.setPosition({9, 9, 9});
    expectNear(origin(product), place);
}

TEST_F(HooksTest, AnotherObjectLetsGoOfWhatHungOnTheOldOne)
{
    const Vect3 productAt = origin(product), shelfAt = origin(shelf);
    QorObject& other = addObject("Other");
    EXPECT_EQ(shelf.setObject(&other), SO::ObjectSet);
    EXPECT_TRUE(deleteObject(shelfObject));
    bay.setPosition({50, 0, 0});
    expectNear(origin(product), productAt);
    expectNear(origin(shelf), shelfAt);
}

TEST_F(HooksTest, ACopiedObjectHangsTogetherLikeItsModel)
{
    QorObject& copy = universe.objects.add("Copy", &shop);
    ASSERT_EQ(copy.getSOs().count(), 3u);
    SO& copiedBay = *copy.getSOs().nodeAt(1);
    SO& copiedProduct = *copy.getSOs().nodeAt(3);
    EXPECT_TRUE(copiedProduct.hangsOn(copiedBay));
    copiedBay.setPosition({10, 0, 0});
    expectNear(origin(copiedProduct), {10, 1, 10});
    expectNear(origin(product), {0, 1, 10});
}

TEST_F(HooksTest, WhatHangsComesInItsOrderAlsoInACopy)
{
    std::vector<SO*> products{&product};
    for (int i = 0; i < 20; ++i) {
        products.push_back(shop.createSO(&productObject));
        products.back()->attachTo(shelf, productPlace, productHook);
    }
    EXPECT_EQ(shelf.getHookedInstances(), products);
    const QorObject& copy = universe.objects.add("Copy", &shop);
    for (std::size_t i = 0; i < products.size(); ++i)
        products[i] = copy.getSOs().nodeAt(i + 3);
    EXPECT_EQ(copy.getSOs().nodeAt(2)->getHookedInstances(), products);
}

TEST_F(HooksTest, ADeepCopyAndACopyElsewhereHaveHooksOfTheirOwn)
{
    QorUniverse other;
    other.objects.add("Product"); // which has no hooks
    for (QorObject* copy : {&shop.duplicateDeep(), static_cast<QorObject*>(&shop.copyInto(other))}) {
        SO& copiedProduct = *copy->getSOs().nodeAt(3);
        ASSERT_NE(copiedProduct.getAssociation(), nullptr);
        EXPECT_NE(copiedProduct.getObject(), &productObject);
        EXPECT_EQ(copiedProduct.getAssociation()->childHook->getParent(), copiedProduct.getObject());
        shelfPlace.setPosition({0, 0, 99});
        expectNear(origin(copiedProduct), {0, 1, 10});
        shelfPlace.setPosition({0, 0, 10});
    }
    EXPECT_EQ(other.objects.count(), 5u);
}

TEST_F(HooksTest, ALongChainIsMovedAndTakenApart)
{
    productObject.newParentHook();
    SO* last = &product;
    for (int i = 0; i < 20000; ++i) {
        SO* const next = shop.createSO(&productObject);
        ASSERT_TRUE(next->attachTo(*last, *productObject.getParentHooks().getFirst(), productHook));
        last = next;
    }
    expectNear(origin(*last), {0, 1, 10});
    bay.setPosition({1, 0, 0});
    expectNear(origin(*last), {1, 1, 10});
}

} // namespace
} // namespace qorin
