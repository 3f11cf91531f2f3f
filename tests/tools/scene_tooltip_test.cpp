// The text beside the pointer: whose it is, and when it goes.
#include "tests/tools/tool_test.h"

namespace qorin {
namespace {

class SceneTooltipTest : public ToolTest {
protected:
    Str shownAt(PixelPoint point)
    {
        move(point);
        tick();
        return player.pane->tooltip;
    }

    static constexpr PixelPoint Beside{10, 10};
};

TEST_F(SceneTooltipTest, TellsOfTheInstanceOrElseOfTheScene)
{
    EXPECT_EQ(shownAt(Middle), "");
    universe.setTooltip("A shop");
    EXPECT_EQ(shownAt(Middle), "A shop");
    instance.setTooltip("A box");
    EXPECT_EQ(shownAt(Middle), "A box");
    EXPECT_EQ(shownAt(Beside), "A shop");

    press(Beside);
    EXPECT_EQ(player.pane->tooltip, "");
    release(Beside);
    EXPECT_EQ(shownAt(Beside), "A shop");
    tell([](PaneListener& view) { view.pointerLeft(); });
    tick();
    EXPECT_EQ(player.pane->tooltip, "");

    player.settings.experiencing = false;
    EXPECT_EQ(shownAt(Middle), "");
}

TEST_F(SceneTooltipTest, ShowsScriptsToWhoDebugsThem)
{
    player.settings.debugExperiencing = true;
    addScript(instance, SceneEvent::Click, "Camera Move");
    addScript(universe, SceneEvent::MouseUp, "Camera Stop");
    EXPECT_EQ(shownAt(Middle),
              "Instance OnClickScript:\nCamera Move\n\nModel OnMouseUpScript:\nCamera Stop\n");
    instance.setTooltip("A box");
    EXPECT_EQ(shownAt(Middle).substr(0, 25), "Instance Tooltip:\nA box\n\n");
    EXPECT_EQ(shownAt(Beside), "Model OnMouseUpScript:\nCamera Stop\n");
}

TEST_F(SceneTooltipTest, GoesWithItsWindow)
{
    universe.setTooltip("A shop");
    choose(ToolId::CameraOrbit);
    for (const bool isDragged : {false, true}) {
        EXPECT_EQ(shownAt(Middle), "A shop");
        if (isDragged) {
            press(Middle);
            move(Beside);
        }
        player.pane->isSeen = false;
        player.view.runFrame();
        universe.touch();
        tick();
        EXPECT_EQ(player.pane->tooltip, "") << isDragged;
        player.pane->isSeen = true;
        release(Beside);
    }
}

// It would hide what the script shows.
TEST_F(SceneTooltipTest, MakesWayForScripts)
{
    universe.setTooltip("A shop");
    shownAt(Beside);
    addScript(instance, SceneEvent::MouseOver, "on box");
    Str during = "none ran";
    player.onHeard = [&](const Str&) { during = player.pane->tooltip; };
    EXPECT_EQ(shownAt(Middle), "A shop");
    EXPECT_EQ(during, "");
}

TEST_F(SceneTooltipTest, DoesNotLieOverTheMenu)
{
    universe.setTooltip("A shop");
    EXPECT_EQ(shownAt(Middle), "A shop");
    Str during = "none opened";
    player.onHeard = [&](const Str&) {
        tick(); // the event loop runs while it is open
        during = player.pane->tooltip;
    };
    tell([](PaneListener& view) { view.buttonPressed(Button::Right, Middle); });
    EXPECT_EQ(during, "");
}

} // namespace
} // namespace qorin
