#include "core/numbers.h"
#include "scene/background.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/rotation.h"
#include "tests/tools/tool_test.h"
#include "tools/drag_and_drop.h"
#include "tools/picture_of.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The box stands in front of a wall that has a hook for it. A second player's view lies beside this one.
class DragDropTest : public ToolTest {
protected:
    DragDropTest()
    {
        const Box3 space{{-1, -6, -6}, {1, 6, 6}};
        wall.getObject()->setShape(&buildMeshShape(universe, "Wall", {space.corners(), BoxFaces}));
        wall.setPosition({-3, 0, 0});
        other.pane->origin = {600, 50};
        other.view.showObject(&otherScene, IQorinView::KeepViewPoint);
        other.view.getVisuParams().setPosition({10, 0, 0});
        otherScene.createSO(&otherBox);
        otherBox.setShape(box.getShape());
    }

    void addHooks()
    {
        const Vect3 forward = frameToEuler({1, 0, 0});
        wall.getObject()->addParentHook(1, {1, 0, 0}, forward, false);
        box.addChildHook(1, {-1, 0, 0}, forward, true, true);
    }

    // The button of the mouse in a window of the host, which tells nobody here.
    void releaseOutside(PixelPoint onScreen)
    {
        devices.position = onScreen;
        tick();
        devices.releaseElsewhere();
        tick();
    }
    void dropFromOutside(std::string_view statement, PixelPoint onScreen)
    {
        devices.buttons.insert(Button::Left);
        EXPECT_EQ(player.run(statement), "1") << statement;
        releaseOutside(onScreen);
    }
    static constexpr PixelPoint OnOther{800, 199}, OnOtherBackground{610, 60};

    SO& wall = *scene.createSO(&universe.objects.add("Wall"));
    ToolPlayer other;
    QorObject &otherBox = other.universe.objects.add("Box"),
              &otherScene = other.universe.objects.add("Scene");
};

TEST_F(DragDropTest, HangAnInstanceWhereItIsDropped)
{
    choose(ToolId::InstanceDragDrop);
    const PixelPoint there{Middle.x + 70, Middle.y - 40};
    drag(Middle, there); // nothing to hang on
    EXPECT_EQ(instance.getPosition(), Vect3());
    EXPECT_THAT(player.heard, ElementsAre("ToolActionStarting", "ToolActionFinished"));

    addHooks();
    player.heard.clear();
    press(Middle);
    move(there);
    tick();
    pressKey(key::Escape);
    release(there);
    EXPECT_FALSE(instance.getAssociation());

    player.heard.clear();
    drag(Middle, there);
    EXPECT_THAT(player.heard, ElementsAre("ToolActionStarting", "ToolActionFinished"));
    ASSERT_EQ(instance.getHookParent(), &wall);
    const Vect3 back = Vect3{-1, 0, 0} * instance.getMatrix();
    EXPECT_NEAR(back.x, -1.99f, 1e-4f); // a little above the wall
    const Vect2 seen = PictureOf(player.view, back).place();
    EXPECT_NEAR(seen.x, 70, 2);
    EXPECT_NEAR(seen.y, 40, 2);

    // A little further along, where it is in front of the wall itself.
    drag(there, {there.x + 10, there.y});
    EXPECT_NEAR(PictureOf(player.view, Vect3{-1, 0, 0} * instance.getMatrix()).place().x, 80, 2);

    const Vect3 place = instance.getPosition();
    instance.setFrozen(true);
    drag({there.x + 10, there.y}, Middle);
    EXPECT_EQ(instance.getPosition(), place);
}

TEST_F(DragDropTest, LeaveAnInstanceAsLargeAsItIs)
{
    addHooks();
    wall.setSize(1.5f);
    instance.setScales({1, 0.5f, 0.8f});
    instance.setSize(1.2f);
    const Vect3 size = instance.getBox().size();
    choose(ToolId::InstanceDragDrop);
    for (const bool isAtHook : {false, true}) {
        player.settings.dragDropDefaultPosition = isAtHook;
        instance.detachFromParent();
        instance.setPosition({});
        drag(Middle, {Middle.x + 70, Middle.y});
        EXPECT_EQ(instance.getHookParent(), &wall);
        EXPECT_EQ(instance.getPosition() == Vect3(), isAtHook);
        EXPECT_TRUE(vectorsNear(instance.getBox().size(), size, 1e-4f))
            << vector3ToText(instance.getBox().size());
    }
}

TEST_F(DragDropTest, GiveAnInstanceKeysWhereItIsDropped)
{
    player.settings.dragDropMode = DragDropMode::Versatile;
    universe.animation.setRecording(true);
    universe.animation.setCurrentFrame(20);
    choose(ToolId::InstanceDragDrop);
    for (const PixelPoint there : {PixelPoint{Middle.x + 70, Middle.y}, Middle}) {
        drag(there == Middle ? PixelPoint{Middle.x + 70, Middle.y} : Middle, there);
        const Vect3 dropped = instance.getPosition();
        universe.animation.setCurrentFrame(0);
        EXPECT_EQ(instance.getPosition(), Vect3());
        universe.animation.setCurrentFrame(20);
        EXPECT_NE(dropped, Vect3());
        EXPECT_EQ(instance.getPosition(), dropped);
    }
}

TEST_F(DragDropTest, KeepAnAnimatedInstanceOnItsHook)
{
    addHooks();
    universe.animation.setRecording(true);
    universe.animation.setCurrentFrame(20);
    instance.setPosition({0, 0.5f, 0}, &universe.animation);
    choose(ToolId::InstanceDragDrop);
    drag(Middle, {Middle.x + 70, Middle.y - 40});
    ASSERT_EQ(instance.getHookParent(), &wall);
    const Mat4 dropped = instance.getMatrix();
    universe.animation.setCurrentFrame(0);
    universe.animation.setCurrentFrame(20);
    EXPECT_EQ(instance.getMatrix(), dropped);
}

TEST_F(DragDropTest, PutObjectsWhereTheModeAllows)
{
    using enum DragDropMode;
    const struct {
        DragDropMode mode;
        bool hasHooks, isOnWall;
        int outcome; // 0 refused, 1 stands, 2 hangs
    } cases[] = {
        {Hooks, false, true, 0}, {Hooks, false, false, 0},    {Auto, false, true, 1},
        {Auto, false, false, 1}, {Versatile, false, true, 1}, {Versatile, false, false, 1},
        {Hooks, true, true, 2},  {Hooks, true, false, 0},     {Auto, true, true, 2},
        {Auto, true, false, 0},  {Versatile, true, true, 2},  {Versatile, true, false, 1},
    };
    // Looks down on the floor, past the wall.
    camera.setOrientation({0, 0.5f, 0});
    camera.setPosition({10, 0, 6});
    const PixelPoint onWall{Middle.x + 70, 40}, onFloor{Middle.x + 100, 290};
    for (const auto& c : cases) {
        if (c.hasHooks && box.getChildHooks().isEmpty())
            addHooks();
        player.settings.dragDropMode = c.mode;
        const PixelPoint point = c.isOnWall ? onWall : onFloor;
        const Str statement = "Object['Box'] Drop " + intToText(point.x) + ',' + intToText(point.y);
        const int number = static_cast<int>(&c - cases);

        player.settings.inquiryOnly = true;
        EXPECT_EQ(player.run(statement), c.outcome ? "1" : "0") << number;
        EXPECT_EQ(scene.getSOs().count(), 2u) << number;
        player.settings.inquiryOnly = false;
        EXPECT_EQ(player.run(statement), c.outcome ? "1" : "0") << number;
        EXPECT_EQ(scene.getSOs().count(), c.outcome ? 3u : 2u) << number;
        if (!c.outcome)
            continue;
        SO& added = *scene.getSOs().getLast();
        EXPECT_EQ(camera.getCurrentSO(), &added) << number;
        EXPECT_EQ(added.getHookParent(), c.outcome == 2 ? &wall : nullptr) << number;
        if (c.outcome == 1) {
            const Vect2 seen = PictureOf(player.view, added.getPosition()).place();
            EXPECT_NEAR(seen.x, point.x - Middle.x, 2.1f) << number;
            EXPECT_NEAR(seen.y, Middle.y - point.y, 2.1f) << number;
            EXPECT_NEAR(c.isOnWall ? added.getPosition().x + 2 : added.getPosition().z, 0, 1e-4f) << number;
        }
        scene.removeSO(added);
    }
    // Nothing stands where the back plane would hide it.
    universe.background.setBackPlane(true);
    player.settings.inquiryOnly = true;
    for (const auto& [depth, answer] : {std::pair{100.0f, "1"}, {3.0f, "0"}}) {
        universe.background.setBackPlaneDepth(depth);
        for (const PixelPoint point : {onWall, onFloor})
            EXPECT_EQ(player.run("Object['Box'] Drop " + intToText(point.x) + ',' + intToText(point.y)),
                      answer)
                << depth;
    }
    // Nobody can tell where on the horizon.
    camera.setOrientation({});
    EXPECT_EQ(player.run("Object['Box'] Drop 5,149"), "0");
}

TEST_F(DragDropTest, SayWhyAFloorPlanTakesNothing)
{
    universe.materials.add("Oak");
    player.view.showObject(wall.getObject(), IQorinView::KeepViewPoint);
    for (const char* const thing : {"Object['Box']", "Material['Oak']"}) {
        EXPECT_EQ(player.run(Str(thing) + " Drop 200,149"), "0");
        EXPECT_THAT(player.getLog(), ElementsAre(HasSubstr("\"Wall\", which is a mesh"))) << thing;
    }
}

TEST_F(DragDropTest, GoOnToAHotSpot)
{
    player.settings.dragDropMode = DragDropMode::Versatile;
    QorObject& frame = universe.objects.add("Frame");
    frame.setShape(box.getShape());
    frame.newHotSpot().setPosition({0, 1, 0});
    wall.getObject()->newHotSpot().setPosition({1, 3, 0}); // at -2,3,0
    for (const float distance : {200.0f, 0.5f}) {
        player.settings.snapDistance = distance;
        player.run("Object['Frame'] Drop 250,149");
        const Vect3 place = scene.getSOs().getLast()->getPosition();
        EXPECT_EQ(vectorsNear(place, {-2, 2, 0}, 1e-4f), distance == 200) << vector3ToText(place);
    }
}

TEST_F(DragDropTest, DropSeveralTimesWithTheOtherButton)
{
    player.settings.dragDropMode = DragDropMode::Versatile;
    devices.buttons.insert(Button::Left);
    EXPECT_EQ(player.run("Object['Box'] DragDrop"), "1");
    devices.position = {170, 199}; // on the screen
    tick();
    for (const bool isHeardByView : {false, true}) {
        if (isHeardByView)
            tell([&](PaneListener& view) { view.buttonPressed(Button::Right, Middle); });
        else
            devices.presses.push_back({Press::RightPress, devices.position});
        tick();
        tick();
    }
    EXPECT_EQ(scene.getSOs().count(), 4u);
    releaseOutside({170, 199});
    EXPECT_EQ(scene.getSOs().count(), 4u);
    EXPECT_FALSE(dragAndDrop().isDragging());
}

// A busy player hears of it only when the pointer is on something else.
TEST_F(DragDropTest, DropWhereThePointerWas)
{
    QorMaterial& red = universe.materials.add("Red");
    constexpr PixelPoint Beside{5, 5};
    const auto there = [](PixelPoint point) { return PixelPoint{70 + point.x, 50 + point.y}; };
    const std::function<void()> ways[] = {
        [&] {
            devices.presses.push_back({Press::RightPress, there(Middle)});
        },
        [&] {
            devices.presses.push_back({Press::LeftRelease, there(Middle)});
        },
        [&] { tell([](PaneListener& view) { view.buttonPressed(Button::Right, Middle); }); },
        [&] {
            tell([](PaneListener& view) { view.buttonPressed(Button::Left, Middle); });
            tell([](PaneListener& view) { view.buttonReleased(Button::Left, Middle); });
        },
        [&] { // and clicks in the pane, before there is a tick
            devices.presses.push_back({Press::LeftRelease, there(Middle)});
            click(Beside);
        }};
    for (const auto& drop : ways) {
        instance.setMaterial(nullptr);
        wall.setMaterial(nullptr);
        player.run("Material['Red'] DragDrop");
        devices.position = there({Middle.x + 60, Middle.y}); // on the wall
        drop();
        tick();
        EXPECT_EQ(instance.getMaterial(), &red) << &drop - ways;
        EXPECT_EQ(wall.getMaterial(), nullptr) << &drop - ways;
        dragAndDrop().cancelDrag();
    }
}

TEST_F(DragDropTest, MeanNothingElseByThatClick)
{
    universe.materials.add("Red");
    for (const ToolEntry& tool : allTools())
        for (const bool isCancelled : {false, true}) {
            choose(tool.id);
            camera.setCurrentSO(tool.worksOnSceneObjects ? &wall : nullptr);
            tick(); // a tool that does not fit the projection goes
            const VisuParamsAttributes eye = camera;
            const SO* const current = camera.getCurrentSO();
            player.heard.clear();
            player.run("Material['Red'] DragDrop");
            press(Middle);
            if (isCancelled) {
                devices.presses.push_back({Press::Escape, devices.position});
                tick();
            }
            release(Middle);
            EXPECT_EQ(player.heard, std::vector<Str>()) << tool.id;
            EXPECT_TRUE(camera == eye) << tool.id;
            EXPECT_EQ(camera.getCurrentSO(), current) << tool.id;
        }
}

TEST_F(DragDropTest, DropNothingAfterEscape)
{
    player.settings.dragDropMode = DragDropMode::Versatile;
    const std::size_t before = scene.getSOs().count();
    for (const bool isCancelled : {true, false}) {
        devices.buttons.insert(Button::Left);
        EXPECT_EQ(player.run("Object['Box'] DragDrop"), "1");
        if (isCancelled)
            devices.presses.push_back({Press::Escape, devices.position});
        releaseOutside({170, 199});
        EXPECT_EQ(scene.getSOs().count(), isCancelled ? before : before + 1);
    }
}

TEST_F(DragDropTest, CarryThingsIntoTheViewOfAnotherPlayer)
{
    QorColor& red = universe.colors.add("Red");
    red.setRGB({1, 0, 0});
    QorMaterial& oak = universe.materials.add("Oak");
    QorPicture& sky = universe.pictures.add("Sky");
    QorBackgroundSettings& background = other.universe.background;

    dropFromOutside("Material['Oak'] DragDrop", OnOther);
    EXPECT_EQ(otherScene.getSOs().getFirst()->getMaterial(), &oak);
    dropFromOutside("Picture['Sky'] DragDrop", OnOther);
    EXPECT_EQ(background.getPicture(), &sky);
    EXPECT_EQ(background.getStyle(), QorBackgroundSettings::Picture);
    dropFromOutside("Color['Red'] DragDrop", OnOtherBackground);
    ASSERT_TRUE(background.getColor());
    EXPECT_EQ(background.getColor()->getRGB(), (Vect3{1, 0, 0}));
    EXPECT_EQ(background.getColor()->getUniverse(), &other.universe);
    EXPECT_EQ(background.getStyle(), QorBackgroundSettings::PlainColor);

    other.settings.dragDropMode = DragDropMode::Versatile;
    dropFromOutside("Object['Box'] DragDrop", OnOther);
    EXPECT_EQ(otherScene.getSOs().count(), 1u);
    dropFromOutside("Color['Red'] DragDrop", {500, 500}); // on no view
    EXPECT_EQ(universe.background.getColor(), nullptr);
}

TEST_F(DragDropTest, GiveTheSceneMaterialsOutOfAnotherFile)
{
    QorUniverse& paints = *universe.multiverse.add(std::make_shared<QorUniverse>(), "paints.qmo", 0).universe;
    QorMaterial& red = paints.materials.add("Red");
    red.setColor(QorMaterial::Diffuse, &paints.colors.add("Red"));
    universe.materials.add("Red");
    devices.buttons.insert(Button::Left);
    for (const PixelPoint point : {Middle, Middle, PixelPoint{200, 70}}) {
        dragAndDrop().startDrag(player.view, MaterialDAD(&red));
        releaseOutside({point.x + 70, point.y + 50});
        devices.buttons.insert(Button::Left);
    }
    EXPECT_EQ(player.run("Instance[0] Material"), "1");
    EXPECT_EQ(player.run("Instance[1] Material"), "1");
    EXPECT_EQ(player.run("Material GetCount"), "2");
    EXPECT_EQ(player.run("Material[1] DiffuseColor"), "0");
}

TEST_F(DragDropTest, ColorALamp)
{
    QorLightSource& light = universe.lightSources.add("Light");
    QorObject& lamp = universe.objects.add("Lamp");
    lamp.setLightSource(&light);
    SO& bulb = *lamp.createSO(&box);
    bulb.setMaterial(&universe.materials.add("Old"));
    instance.setObject(&lamp);
    player.view.getSettings().showsLights = true;
    QorColor& red = universe.colors.add("Red");
    EXPECT_EQ(player.run("Color['Red'] Drop 200,149"), "1");
    EXPECT_EQ(light.getColor(), &red);
    EXPECT_EQ(bulb.getMaterial()->getColor(QorMaterial::Diffuse), &red);
    EXPECT_EQ(bulb.getMaterial()->values().emissive, 1);
    EXPECT_FALSE(universe.materials.findName("Old"));
    EXPECT_EQ(universe.background.getColor(), nullptr);
}

TEST_F(DragDropTest, LayTheTexturesOfADroppedMaterial)
{
    QorMaterial& oak = universe.materials.add("Oak");
    oak.setScale(4);
    oak.setStoredAngle(0.5f);
    oak.setStoredLevel(2);
    instance.setSize(0.5f);
    instance.setOrientation({Pi / 2, 0, 0}); // its -y side is in front
    EXPECT_EQ(player.run("Material['Oak'] Drop 5,5"), "0");
    EXPECT_EQ(player.run("Material['Oak'] Drop 200,149"), "1");
    const MaterialInfo* info = instance.getMaterialInfo();
    ASSERT_TRUE(info);
    EXPECT_TRUE(vectorsNear(info->orientation, {3 * Pi / 2, 0, 0.5f}, 1e-4f))
        << vector3ToText(info->orientation);
    EXPECT_EQ(info->position, (Vect3{-4, -4, -4}));
    EXPECT_EQ(info->scale, 2);

    // Wherever the user looks from, it is the same surface: undo would have a step that does nothing.
    const Vect3 laid = info->orientation;
    camera.setPosition({10, 1, 2});
    player.run("Camera LookAt 0,0,0");
    EXPECT_EQ(player.run("Material['Oak'] Drop 200,149"), "1");
    EXPECT_EQ(info->orientation, laid);

    player.settings.assignMaterialAutoOrientation = false;
    player.run("Material['Oak'] Drop 200,149");
    EXPECT_EQ(info->scale, 0.25f);
    player.settings.assignMaterialGlobalReference = true;
    player.run("Material['Oak'] Drop 200,149");
    EXPECT_TRUE(info->globalReference);
}

TEST_F(DragDropTest, EndWithWhatIsDragged)
{
    universe.colors.add("Red");
    devices.buttons.insert(Button::Left);
    player.run("Color['Red'] DragDrop");
    player.run("Color['Red'] Delete");
    tick();
    EXPECT_FALSE(dragAndDrop().isDragging());

    universe.colors.add("Red");
    player.run("Color['Red'] DragDrop");
    player.view.close();
    EXPECT_FALSE(dragAndDrop().isDragging());
}

TEST_F(DragDropTest, GoOnWithWhatAScriptPutsInPlaceOfTheInstance)
{
    universe.colors.add("Red");
    addScript(instance, SceneEvent::MouseUp, "pick up");
    choose(ToolId::InstanceDragDrop);
    player.onHeard = [&](const Str& script) {
        if (script == "pick up")
            player.run("Color['Red'] DragDrop");
    };
    drag(Middle, {Middle.x + 10, Middle.y});
    EXPECT_TRUE(dragAndDrop().isDragging());
    EXPECT_EQ(universe.background.getColor(), nullptr);
}

// The tool's own click would bring what is there to the middle.
TEST_F(DragDropTest, DropWhereTheUserSeesThePlace)
{
    camera.setPerspective(false);
    camera.setScale(20);
    QorMaterial& red = universe.materials.add("Red");
    SO& beside = *scene.createSO(&box);
    beside.setPosition({0, 5, 0});
    choose(ToolId::CameraFrontalMove);
    player.run("Material['Red'] DragDrop");
    click({Middle.x + 100, Middle.y});
    EXPECT_EQ(beside.getMaterial(), &red);
    EXPECT_EQ(camera.getPosition().y, 0);
}

TEST_F(DragDropTest, BeginWithAClickAndEndWithTheNext)
{
    QorColor& red = universe.colors.add("Red");
    addScript(instance, SceneEvent::Click, "pick up");
    player.onHeard = [&](const Str& script) {
        if (script == "pick up")
            player.run("Color['Red'] DragDrop");
    };
    choose(ToolId::CameraOrbit);
    click(Middle);
    ASSERT_TRUE(dragAndDrop().isDragging());
    tick();
    click(Middle); // takes another one in hand
    EXPECT_TRUE(dragAndDrop().isDragging());
    EXPECT_EQ(universe.background.getColor(), nullptr);
    const Vect3 eye = camera.getPosition();
    drag({5, 5}, {25, 25}); // what is in hand goes before the tool
    EXPECT_EQ(camera.getPosition(), eye);
    EXPECT_EQ(universe.background.getColor(), &red);
    EXPECT_FALSE(dragAndDrop().isDragging());
}

} // namespace
} // namespace qorin
