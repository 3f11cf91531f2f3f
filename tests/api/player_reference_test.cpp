#include "scene/qor_picture.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(PlayerReference, NamesThePictureOfAnotherPlayer)
{
    FakePlayer home("Home");
    {
        FakePlayer shop("Shop");
        shop.universe.pictures.add("floor");
        shop.universe.pictures.add("logo");
        EXPECT_EQ(home.run("Background Picture Shop:'logo'"), "null");
        EXPECT_EQ(home.run("Background Picture Shop:'none'"), "Shop:1 !! Unknown element \"none\"");
        EXPECT_EQ(home.run("Background Picture Shop:"), "Shop:1");
        EXPECT_EQ(shop.run("Background Picture Home:0"), "null !! Invalid index value \"0\"");

        const auto before = home.universe.getChangeId();
        shop.universe.pictures.getLast()->touch();
        EXPECT_NE(home.universe.getChangeId(), before) << "the view would show the old picture";
    }
    EXPECT_EQ(home.run("Background Picture"), "null");
}

TEST(PlayerReference, NamesTheMaterialOfAnotherPlayer)
{
    FakePlayer home("Home"), shop("Shop");
    home.getView().showObject(&home.universe.objects.add("floor"), IQorinView::KeepViewPoint);
    home.universe.objects.add("product");
    shop.run("Material New");
    home.run("Instance New 'product'");
    EXPECT_EQ(home.run("Instance[0] Material Shop:'MATERIAL'"), "null");
    EXPECT_EQ(home.run("Instance[0] Material Mall:0"), "Shop:0 !! Player \"Mall\" not found");
    EXPECT_EQ(home.run("Instance[0] Material"), "Shop:0");
}

TEST(PlayerReference, LeavesColonsInQuotedNamesAlone)
{
    FakePlayer player;
    player.universe.pictures.add("http://shop/logo.png");
    EXPECT_EQ(player.run("Background Picture 'http://shop/logo.png'"), "null");
    EXPECT_EQ(player.run("Background Picture"), "0");
}

} // namespace
} // namespace qorin
