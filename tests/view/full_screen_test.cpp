// What takes a view back from the whole screen into its window, and what else the window's owner hears.
#include "tests/tools/tool_test.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;

class FullScreenTest : public ToolTest {
protected:
    // Whether the view still covers the screen after so many milliseconds.
    bool lasts(double milliseconds)
    {
        devices.time += milliseconds;
        player.view.runFrame();
        return player.view.isFullScreen();
    }
};

TEST_F(FullScreenTest, EndsWhenTheUserLeavesIt)
{
    const struct {
        const char* what;
        std::function<void(PaneListener&)> act;
        bool lasts, lastsLong;
    } cases[] = {
        {"another key", [](PaneListener& view) { view.keyPressed('A'); }, true, true},
        {"Escape", [](PaneListener& view) { view.keyPressed(key::Escape); }, false, false},
        {"closing the window", [](PaneListener& view) { view.closeAsked(); }, false, false},
        {"another window", [](PaneListener& view) { view.focusLost(); }, true, false},
        {"a window manager that arranges its windows",
         [](PaneListener& view) {
             view.focusLost();
             view.focusGained();
         },
         true, true},
    };
    for (const auto& c : cases) {
        player.view.setFullScreen(true);
        tell(c.act);
        EXPECT_TRUE(player.view.isFullScreen()) << c.what; // the window is busy telling it
        EXPECT_EQ(lasts(1), c.lasts) << c.what;
        EXPECT_EQ(lasts(1000), c.lastsLong) << c.what;
    }
    EXPECT_THAT(player.heard, ElementsAre("down 65"));
}

TEST_F(FullScreenTest, EscapeFirstEndsADrag)
{
    choose(ToolId::CameraMove);
    player.view.setFullScreen(true);
    press({10, 10});
    move({40, 10});
    pressKey(key::Escape);
    EXPECT_TRUE(lasts(1));
    pressKey(key::Escape);
    EXPECT_FALSE(lasts(1));
    player.heard.clear();
    pressKey(key::Escape);
    EXPECT_THAT(player.heard, ElementsAre("down 27"));
}

TEST_F(FullScreenTest, TheRightButtonBelongsToTheToolDuringADrag)
{
    const auto pressRight = [this] {
        tell([](PaneListener& view) { view.buttonPressed(Button::Right, {10, 10}); });
    };
    choose(ToolId::CameraMove);
    press({10, 10});
    pressRight();
    release({10, 10});
    player.heard.clear();
    pressRight();
    EXPECT_THAT(player.heard, ElementsAre("menu"));
}

// The menu waits for the release: before, the host's toolkit cannot have the mouse.
TEST_F(FullScreenTest, TheHostHearsOfTheWheelAndOfItsOwnMenu)
{
    const auto click = [this](Button button) {
        tell([&](PaneListener& view) { view.buttonPressed(button, {10, 10}); });
        player.heard.emplace_back("up");
        tell([&](PaneListener& view) { view.buttonReleased(button, {10, 10}); });
    };
    click(Button::Right);
    EXPECT_THAT(player.heard, ElementsAre("menu", "up"));
    player.heard.clear();
    player.settings.contextMenu = false;
    click(Button::Right);
    EXPECT_THAT(player.heard, ElementsAre("menu", "up", "ContextMenu"));
    press({10, 10});
    player.heard.clear();
    click(Button::Right);
    tell([](PaneListener& view) { view.wheelTurned(-2); });
    EXPECT_THAT(player.heard, ElementsAre("up", "MouseWheel -2"));
}

// The picture has another size, in which the pointer's way since the press means nothing.
TEST_F(FullScreenTest, BeginsAndEndsWithAnEmptyHand)
{
    choose(ToolId::InstanceHorizontalMove);
    for (const bool fullScreen : {true, false}) {
        press(Middle);
        move({Middle.x + 20, Middle.y});
        tick();
        const Vect3 place = instance.getPosition();
        player.view.setFullScreen(fullScreen);
        EXPECT_THAT(player.heard, ElementsAre("ToolActionStarting", "ToolActionFinished"));
        release({10, 10});
        EXPECT_EQ(instance.getPosition(), place);
        instance.setPosition({});
        player.heard.clear();
    }
}

} // namespace
} // namespace qorin
