// The menu of the right button, in a player with a view that no window shows.
#include "platform/message_box.h"
#include "platform/popup_menu.h"
#include "player/context_menu.h"
#include "player/log.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

#include <functional>

namespace qorin {
namespace {

struct MenuPlayer : FakePlayer {
    Answer showMessageBox(const MessageBox& box) override
    {
        told = box.text;
        return Answer::No;
    }
    Str told;
};

class ContextMenuTest : public testing::Test {
protected:
    // What the menu offers, as the user sees it: marks behind, what cannot be chosen in brackets.
    Str choose(std::string_view beginning)
    {
        Str offered;
        const MenuChooser real = replacePopupMenus([&](const Menu& menu) {
            int choice = 0;
            for (const MenuItem& item : menu) {
                offered += item.enabled ? item.text : '(' + item.text + ')';
                offered += item.mark == MenuItem::Check ? " x\n" : "\n";
                if (item.text.starts_with(beginning))
                    choice = item.id;
            }
            return choice;
        });
        showContextMenu(player, errors, nullptr);
        replacePopupMenus(real);
        return offered;
    }

    MenuPlayer player;
    Log errors;
};

TEST_F(ContextMenuTest, OffersWhatThereIs)
{
    const Str plain = choose("High Visual Quality");
    EXPECT_EQ(plain.substr(0, plain.find("About")),
              "High Visual Quality\nFull Screen (Press Esc to exit)\n\n(Information...)\n");
    EXPECT_TRUE(player.getView().hasHighQuality());
    player.universe.setMetadata(QorUniverse::Title, "Shop");
    errors.add("Lost");
    const Str full = choose("High Visual Quality");
    EXPECT_TRUE(full.starts_with("High Visual Quality x\n"));
    EXPECT_NE(full.find("\nInformation...\n"), Str::npos);
    EXPECT_TRUE(full.ends_with("\nError Log\n"));
    EXPECT_FALSE(player.getView().hasHighQuality());
}

TEST_F(ContextMenuTest, TellsWhatTheUserAsksFor)
{
    player.universe.setMetadata(QorUniverse::Rights, "Ours");
    player.universe.setMetadata(QorUniverse::Title, "Shop");
    errors.add("Lost");
    choose("Information...");
    EXPECT_EQ(player.told, "Title: Shop\nRights: Ours\n");
    choose("Error Log");
    EXPECT_EQ(player.told, "Lost\n");
    choose("About Qorin 3D Player v3.11...");
    EXPECT_TRUE(player.told.starts_with("Qorin 3D Player v3.11  ( 64-bit ")) << player.told;
}

} // namespace
} // namespace qorin
