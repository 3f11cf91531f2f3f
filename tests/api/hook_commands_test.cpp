#include "scene/qor_object.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// The view shows a shelf. In the shop, a product hangs on it.
class HookCommands : public testing::Test {
protected:
    HookCommands()
    {
        shelfHook.setName("Board");
        productHook.setName("Foot");
        SO& shelfInstance = *shop.createSO(&shelf);
        productInstance.attachTo(shelfInstance, shelfHook, productHook);
        player.getView().showObject(&shelf, IQorinView::KeepViewPoint);
    }

    FakePlayer player;
    QorObject& shop = player.universe.objects.add("Shop");
    QorObject& shelf = player.universe.objects.add("Shelf");
    QorObject& product = player.universe.objects.add("Product");
    ParentHookReference& shelfHook = shelf.newParentHook();
    ChildHookReference& productHook = product.newChildHook();
    SO& productInstance = *shop.createSO(&product);
};

TEST_F(HookCommands, DeleteNoHookThatHoldsAnInstance)
{
    for (const char* statement : {"ParentHook[0] Delete", "ChildHook['Foot'] Delete"})
        for (const bool inquiry : {true, false}) {
            player.settings.inquiryOnly = inquiry;
            EXPECT_EQ(player.run(statement), "0") << statement;
        }
    player.run("View RunCommand 'EditParentHooks'");
    player.run("View RunCommand 'DeleteHook'");
    EXPECT_NE(productInstance.getHookParent(), nullptr);

    productInstance.detachFromParent();
    EXPECT_EQ(player.run("ChildHook['Foot'] Delete"), "1");
    EXPECT_TRUE(product.getChildHooks().isEmpty());
}

TEST_F(HookCommands, FindNamesInAllObjectsAndCopyToTheOneThatIsShown)
{
    productHook.setClass(5);
    EXPECT_EQ(player.run("ChildHook['Foot'] Class"), "5");
    EXPECT_EQ(player.run("ChildHook['Foot'] Copy"), "0");
    EXPECT_EQ(player.run("ChildHook[0] Class"), "5");
    EXPECT_EQ(shelf.getChildHooks().count(), 1u);
    EXPECT_EQ(player.run("ChildHook GetCurrent"), "null");
}

TEST_F(HookCommands, LeaveACopyWhereTheOriginalIsSeen)
{
    player.getView().showObject(&shop, IQorinView::KeepViewPoint);
    shelfHook.setPosition({0, 0, 2});
    productInstance.getHookParent()->setOrientation({0.5f, 0, 0});
    productInstance.setPosition({1, 0, 0});
    ASSERT_EQ(player.run("Instance[0] Copy"), "2");
    const SO& copy = *shop.getSOs().getLast();
    EXPECT_EQ(copy.getHookParent(), nullptr);
    EXPECT_TRUE(vectorsNear(copy.getAbsolutePosition(), productInstance.getAbsolutePosition(), 1e-6f));
    EXPECT_TRUE(vectorsNear(copy.getAbsoluteOrientation(), productInstance.getAbsoluteOrientation(), 1e-6f));
}

TEST_F(HookCommands, DoNothingWhenNothingIsShown)
{
    player.getView().showObject(nullptr, IQorinView::KeepViewPoint);
    EXPECT_EQ(player.run("ParentHook['Board'] Name"), "");
    EXPECT_EQ(player.run("HotSpot New"), "");
    EXPECT_EQ(player.run("HotSpot Frobnicate"), "");
}

} // namespace
} // namespace qorin
