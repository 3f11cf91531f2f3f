// Who hears of what the user does, in which order, and what happens when something goes meanwhile.
#include "core/numbers.h"
#include "tests/tools/tool_test.h"
#include "tools/tool_table.h"

#include <gmock/gmock.h>

#include <cmath>
#include <new>
#include <random>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

using Texts = std::vector<Str>;

class ViewInputTest : public ToolTest {
protected:
    Texts take() { return std::exchange(player.heard, {}); }
};

TEST_F(ViewInputTest, TellsClicksFromDrags)
{
    addScript(universe, SceneEvent::MouseDown, "down");
    addScript(universe, SceneEvent::MouseUp, "up");
    addScript(instance, SceneEvent::MouseUp, "up on box");
    const Texts clicked{"ToolClickStarting", "ToolClickFinished"},
        dragged{"ToolActionStarting", "ToolActionFinished"};
    const struct {
        ToolId tool;
        PixelPoint from, to;
        Texts heard;
    } cases[] = {
        {ToolId::CameraMove, {10, 10}, {14, 10}, {"down", "up", "ToolClickStarting", "ToolClickFinished"}},
        {ToolId::CameraMove, {10, 10}, {13, 14}, {"down", "ToolActionStarting", "up", "ToolActionFinished"}},
        {ToolId::CameraMove,
         Middle,
         {190, 149},
         {"down", "ToolActionStarting", "up on box", "ToolActionFinished"}},
        {ToolId::InstanceHorizontalMove, {10, 10}, {20, 10}, {"down", "up"}}, // there is nothing to move
        {ToolId::CameraOrbit, {10, 10}, {10, 10}, {"down", "up"}},
        {ToolId::ExperienceStory, {10, 10}, {20, 10}, {"down", "up"}},
    };
    for (const auto& c : cases) {
        choose(c.tool);
        press(c.from);
        release(c.to);
        EXPECT_THAT(take(), ElementsAreArray(c.heard)) << c.tool << c.to.x;
    }

    choose(ToolId::CameraMove);
    press({10, 10});
    move({20, 10});
    EXPECT_THAT(take(), ElementsAre("down", "ToolActionStarting"));
    pressKey(key::Escape);
    release({20, 10});
    EXPECT_THAT(take(), ElementsAre("up"));

    press({10, 10});
    move({20, 10});
    take();
    devices.buttons.clear(); // where the pane does not hear it
    tick();
    EXPECT_THAT(take(), ElementsAre("ToolActionFinished"));

    press({10, 10});
    move({20, 10});
    player.pane->isSeen = false; // in a tab that the host hides
    player.view.runFrame();
    EXPECT_THAT(take(), ElementsAre("down", "ToolActionStarting", "ToolActionFinished"));
    player.pane->isSeen = true;

    addScript(universe, SceneEvent::Click, "clicked");
    click({10, 10});
    EXPECT_THAT(take(), ElementsAre("down", "up", "clicked"));
    player.settings.experiencing = false;
    click({10, 10});
    EXPECT_THAT(take(), ElementsAreArray(clicked));
}

TEST_F(ViewInputTest, TellsWhatThePointerComesOntoAndLeaves)
{
    SO& other = *scene.createSO(&box);
    other.setPosition({0, 2, 0});
    const auto heardAfter = [&](PixelPoint point) {
        move(point);
        tick();
        tick();
        return take();
    };
    EXPECT_THAT(heardAfter({10, 10}), ElementsAre());
    EXPECT_EQ(player.pane->cursor, Cursor::Arrow);
    addScript(instance, SceneEvent::MouseOver, "onto box");
    addScript(instance, SceneEvent::MouseOut, "off box");
    addScript(other, SceneEvent::MouseOver, "onto other");
    EXPECT_THAT(heardAfter(Middle), ElementsAre("onto box"));
    EXPECT_EQ(player.pane->cursor, Cursor::Hand);
    EXPECT_THAT(heardAfter({Middle.x + 3, Middle.y}), ElementsAre());
    EXPECT_THAT(heardAfter({270, 149}), ElementsAre("off box", "onto other"));
    EXPECT_THAT(heardAfter({10, 10}), ElementsAre());
    EXPECT_EQ(player.pane->cursor, Cursor::Arrow);
    addScript(universe, SceneEvent::MouseOver, "onto scene");
    addScript(universe, SceneEvent::MouseOut, "off scene");
    EXPECT_THAT(heardAfter(Middle), ElementsAre("off scene", "onto box"));
    EXPECT_THAT(heardAfter({10, 10}), ElementsAre("off box", "onto scene"));
    tell([](PaneListener& view) { view.pointerLeft(); });
    tick();
    EXPECT_THAT(take(), ElementsAre("off scene"));

    // It comes to the pointer by itself.
    EXPECT_THAT(heardAfter(Middle), ElementsAre("onto box"));
    instance.setPosition({0, 0, 5});
    tick();
    EXPECT_THAT(take(), ElementsAre("off box", "onto scene"));
}

// A script that shows another scene would find the pointer there, which may lead back, and so on for ever.
TEST_F(ViewInputTest, WaitsUntilThePointerComesInAnotherScene)
{
    QorObject& next = universe.objects.add("Next");
    SO &door = *next.createSO(&box), &beside = *next.createSO(&box);
    beside.setPosition({0, 2, 0});
    addScript(door, SceneEvent::MouseOver, "onto door");
    addScript(door, SceneEvent::MouseOut, "off door");
    addScript(beside, SceneEvent::MouseOver, "onto beside");
    addScript(universe, SceneEvent::MouseOver, "onto scene");
    const auto heardAfter = [&](PixelPoint point) {
        move(point);
        tick();
        return take();
    };
    constexpr PixelPoint OnBeside{270, 149}, Void{10, 10};
    EXPECT_THAT(heardAfter(Middle), ElementsAre("onto scene"));
    player.view.showObject(&next, IQorinView::KeepViewPoint);
    tick();
    EXPECT_THAT(heardAfter({Middle.x + 3, Middle.y}), ElementsAre());
    EXPECT_THAT(heardAfter(OnBeside), ElementsAre("off door", "onto beside"));
    EXPECT_THAT(heardAfter(Middle), ElementsAre("onto door"));

    // It may come before the first tick, too.
    EXPECT_THAT(heardAfter(Void), ElementsAre("off door", "onto scene"));
    player.view.showObject(&scene, IQorinView::KeepViewPoint);
    player.view.showObject(&next, IQorinView::KeepViewPoint);
    EXPECT_THAT(heardAfter(Middle), ElementsAre("onto door"));
}

TEST_F(ViewInputTest, TakesOneStepAtATime)
{
    addScript(instance, SceneEvent::ActionRefresh, "moved");
    choose(ToolId::InstanceHorizontalMove);
    press(Middle);
    move({Middle.x + 10, Middle.y});
    player.onHeard = [&](const Str&) { // a message box, during which the ticks go on
        if (player.heard.size() < 10)
            tick();
    };
    tick();
    EXPECT_THAT(take(), ElementsAre("ToolActionStarting", "moved"));
    player.onHeard = nullptr;
    tick();
    EXPECT_THAT(take(), ElementsAre("moved"));
    player.settings.experiencing = false;
    tick();
    EXPECT_THAT(take(), ElementsAre());
}

TEST_F(ViewInputTest, TellsTheEndOfADragThatFails)
{
    addScript(instance, SceneEvent::ActionRefresh, "moved");
    choose(ToolId::InstanceHorizontalMove);
    player.onHeard = [](const Str& heard) {
        if (heard == "moved")
            throw std::bad_alloc();
    };
    drag(Middle, {Middle.x + 10, Middle.y});
    EXPECT_THAT(take(), ElementsAre("ToolActionStarting", "moved", "moved", "ToolActionFinished"));
}

// Each of these happens in one script or event after the other.
TEST(ViewInput, GoesOnWhateverScriptsAndTheHostDo)
{
    const std::function<void(ToolUser&)> surprises[] = {
        [](ToolUser& user) { user.player.view.getInput().setActivity(ToolId::CameraOrbit); },
        [](ToolUser& user) { user.player.view.getInput().releaseActivity(); },
        [](ToolUser& user) { user.player.view.showObject(&user.box, IQorinView::InitViewPoint); },
        [](ToolUser& user) { user.player.view.showObject(nullptr, IQorinView::InitViewPoint); },
        [](ToolUser& user) { user.scene.releaseAllSOs(); },
        [](ToolUser& user) { user.universe.scripts.clear(); },
        [](ToolUser& user) { user.player.view.close(); },
        [](ToolUser& user) { // a message box, over which the button comes up
            user.devices.buttons.clear();
            user.tick();
        },
        [](ToolUser& user) {
            user.drag(user.Middle, {user.Middle.x + 9, user.Middle.y});
        },
    };
    constexpr int Moments = 8;
    for (const ToolId tool : {ToolId::InstanceHorizontalMove, ToolId::CameraMove})
        for (const auto& surprise : surprises)
            for (int moment = 0; moment < Moments; ++moment) {
                ToolUser user;
                for (const SceneEvent event : {SceneEvent::MouseDown, SceneEvent::MouseUp,
                                               SceneEvent::ActionRefresh, SceneEvent::MouseOver})
                    user.addScript(user.instance, event, "script");
                user.choose(tool);
                int count = 0;
                user.player.onHeard = [&](const Str&) {
                    if (count++ == moment)
                        surprise(user);
                };
                user.move(user.Middle);
                user.tick();
                user.drag(user.Middle, {user.Middle.x + 40, user.Middle.y});
                user.click(user.Middle);
                EXPECT_GT(count, moment) << tool;

                // Nothing sticks to the pointer.
                const Vect3 eye = user.camera.getPosition();
                user.move({10, 10});
                user.tick();
                EXPECT_EQ(user.camera.getPosition(), eye) << tool << moment;
            }
}

// A host may show no object at all.
TEST(ViewInput, TakesEveryToolWithNothingToSee)
{
    for (const ToolEntry& tool : allTools())
        for (const bool hasPerspective : {true, false}) {
            ToolUser user;
            user.player.view.showObject(nullptr, IQorinView::KeepViewPoint);
            user.camera.setPerspective(hasPerspective);
            user.choose(tool.id);
            user.press(user.Middle);
            user.move({user.Middle.x + 40, user.Middle.y - 40});
            user.devices.time += 100;
            user.tick();
            user.release({user.Middle.x + 40, user.Middle.y - 40});
            user.click(user.Middle);
            EXPECT_TRUE(std::isfinite(length(user.camera.getPosition()))) << tool.id;
        }
}

// Thousands of things at random, also while scripts run and the host hears something.
TEST(ViewInput, SurvivesAWildUser)
{
    ToolUser user;
    user.box.addParentHook(1, {1, 0, 0}, {}, false);
    user.box.addChildHook(1, {-1, 0, 0}, {}, true, true);
    std::mt19937 random(1);
    const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const auto somewhere = [&] { return PixelPoint{150 + below(100), 100 + below(100)}; };
    const std::function<void()> acts[] = {
        [&] { user.press(somewhere()); },
        [&] { user.press(somewhere()); },
        [&] { user.move(somewhere()); },
        [&] { user.move(somewhere()); },
        [&] { user.move(somewhere()); },
        [&] { user.release(somewhere()); },
        [&] { user.tick(); },
        [&] { user.tick(); },
        [&] { user.tick(); },
        [&] { user.devices.time += below(50); }, // for tools that go on by themselves
        [&] { user.pressKey(key::Escape); },
        [&] { user.devices.keys = {below(2) ? key::Control : key::Space}; },
        [&] { user.devices.buttons.clear(); },
        [&] {
            const auto tools = allTools();
            user.player.view.getInput().setActivity(tools[below(std::size(tools))].id);
        },
        [&] { user.player.run("Tool SetCurrent null"); },
        [&] { user.camera.setPerspective(below(2)); },
        [&] { user.player.run("Instance[" + intToText(below(5)) + "] Delete"); },
        [&] { user.player.run("Instance[" + intToText(below(5)) + "] Frozen " + intToText(below(2))); },
        [&] {
            if (SO* const added = user.scene.createSO(&user.box); added && below(2))
                user.addScript(*added, static_cast<SceneEvent>(1 + below(6)), "script");
        },
        [&] {
            const char* const commands[] = {"CopySO", "DeleteSO", "SOAccess"};
            user.player.view.runCommandByName(commands[below(3)], IQorinView::Run);
        },
        [&] { user.player.run("Script[0] Delete"); },
        [&] {
            if (below(5) == 0) // until it is dropped, the tools wait
                user.player.run("Object['Box'] DragDrop");
        },
        [&] { user.player.settings.dragDropMode = static_cast<DragDropMode>(below(3)); },
        [&] {
            for (int i = below(4); i > 0; --i)
                user.devices.presses.push_back({static_cast<Press::What>(below(3)), somewhere()});
            user.tell([&](PaneListener& view) { view.buttonPressed(Button::Right, somewhere()); });
        },
        [&] { user.player.view.showObject(below(9) ? &user.scene : nullptr, IQorinView::InitViewPoint); },
    };
    const auto act = [&] { acts[below(std::size(acts))](); };
    int depth = 0;
    user.player.onHeard = [&](const Str&) {
        if (++depth < 4 && below(3) == 0)
            act();
        --depth;
    };
    for (int i = 0; i < 30'000; ++i) {
        act();
        if (user.scene.getSOs().count() > 10)
            user.scene.releaseAllSOs();
    }
    EXPECT_GT(user.player.heard.size(), 500u);

    user.player.onHeard = nullptr;
    user.devices.keys.clear();
    user.release(somewhere()); // of what is in hand
    user.scene.releaseAllSOs();
    const SO& box = *user.scene.createSO(&user.box);
    user.camera.resetToDefault();
    user.player.view.showObject(&user.scene, IQorinView::KeepViewPoint);
    user.camera.setPosition({10, 0, 0});
    user.choose(ToolId::CameraOrbit);
    user.choose(ToolId::InstanceHorizontalMove);
    user.drag(user.Middle, {user.Middle.x + 28, user.Middle.y});
    EXPECT_FLOAT_EQ(box.getPosition().y, 0.9f); // its front is nearer than its middle
}

} // namespace
} // namespace qorin
