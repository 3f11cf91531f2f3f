#include "pictures/qor_picture.h"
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

TEST(PlayerReference, LeavesColonsInQuotedNamesAlone)
{
    FakePlayer player;
    player.universe.pictures.add("http://shop/logo.png");
    EXPECT_EQ(player.run("Background Picture 'http://shop/logo.png'"), "null");
    EXPECT_EQ(player.run("Background Picture"), "0");
}

} // namespace
} // namespace qorin
