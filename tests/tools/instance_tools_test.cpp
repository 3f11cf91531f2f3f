#include "core/rounding.h"
#include "scene/qor_animation.h"
#include "scene/qor_material.h"
#include "scene/rotation.h"
#include "tests/dice.h"
#include "tests/tools/tool_test.h"
#include "tools/instance_move.h"
#include "tools/picture_of.h"
#include "tools/under_pointer.h"
#include "workspace/view_settings.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;

class InstanceToolsTest : public ToolTest {
protected:
    // Of the box's middle, in pixels from that of the picture.
    Vect2 look() const
    {
        const Vect3 seen = instance.getAbsolutePosition() * camera.viewTransform();
        return Vect2{seen.x, seen.y} *
               (camera.hasPerspective() ? camera.scaledFocalLength(400) / seen.z : camera.getScale());
    }

    // The user holds the instance where the pointer meets it, and sees that point go.
    void hold(PixelPoint point)
    {
        held_ = toScene(camera, pickUnder(player.view, point).value()) * inverse(instance.getMatrix());
        start_ = PictureOf(player.view, held_ * instance.getMatrix()).place();
    }
    Vect2 getWay() { return PictureOf(player.view, held_ * instance.getMatrix()).place() - start_; }

    // In the pane, where a point of the scene is seen.
    PixelPoint pixelOf(const Vect3& point)
    {
        const Vect2 place = PictureOf(player.view, point).place();
        return {Middle.x + roundHalfUp(place.x), Middle.y - roundHalfUp(place.y)};
    }

private:
    Vect3 held_;
    Vect2 start_;
};

TEST_F(InstanceToolsTest, LetTheInstanceFollowThePointer)
{
    const struct {
        ToolId tool;
        Vect3 angles;
        Vect2 way; // for a pointer that goes 30 to the right and 20 up
        int fixedAxes;
    } cases[] = {
        {ToolId::InstanceFrontalPlaneMove, {}, {30, 20}, 1},
        {ToolId::InstanceHorizontalMove, {}, {30, 0}, 1 | 4},
        {ToolId::InstanceVerticalMove, {}, {0, 20}, 1 | 2},
        {ToolId::InstanceHorizontalPlaneMove,
         {},
         {30, 0},
         1 | 4}, // the camera looks along x, which nobody can see
        {ToolId::InstanceFrontalPlaneMove, {0.6f, 0.4f, 0}, {30, 20}, 1},
        {ToolId::InstanceHorizontalPlaneMove, {0.6f, 0.4f, 0}, {30, 20}, 4},
    };
    for (const auto& c : cases)
        for (const bool hasPerspective : {true, false}) {
            camera.setPerspective(hasPerspective);
            camera.setScale(25);
            camera.setOrientation(c.angles);
            camera.setPosition(Vect3{0, 0, -10} * inverse(Mat4{camera.viewTransform().linear, {}}));
            instance.setPosition({});
            choose(c.tool);
            hold(Middle);
            press(Middle);
            move({Middle.x + 100, Middle.y + 60});
            tick();
            move({Middle.x + 30, Middle.y - 20});
            tick();
            EXPECT_NEAR(getWay().x, c.way.x, 0.01f) << c.tool << c.angles.x << hasPerspective;
            EXPECT_NEAR(getWay().y, c.way.y, 0.01f) << c.tool << c.angles.x << hasPerspective;
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_TRUE(!(c.fixedAxes >> axis & 1) || instance.getPosition()[axis] == 0)
                    << c.tool << axis;
            move(Middle);
            release(Middle);
            EXPECT_EQ(instance.getPosition(), Vect3()) << c.tool;
        }
}

// As in a room: the floor goes on to the horizon, and the pointer above it.
TEST_F(InstanceToolsTest, StayWithThePointerOnTheFloor)
{
    camera.setPosition({10, 0, 6});
    camera.setOrientation({0, 0.3f, 0});
    const PixelPoint held = pixelOf({0, 0, 1});
    hold(held);
    const int horizon = pixelOf({-1e6f, 0, 6}).y;
    choose(ToolId::InstanceHorizontalPlaneMove);
    press(held);
    for (const int y : {held.y + 60, held.y + 120, horizon + 20}) {
        move({held.x + 40, y});
        tick();
        EXPECT_NEAR(getWay().x, 40, 0.01f) << y;
        EXPECT_NEAR(getWay().y, held.y - y, 0.01f) << y;
    }
    const Vect3 last = instance.getPosition();
    for (const int y : {horizon, horizon - 50}) {
        move({held.x + 40, y});
        tick();
        EXPECT_EQ(instance.getPosition(), last) << y;
    }
    pressKey(key::Escape);

    choose(ToolId::InstanceDepthMove);
    press(held);
    move({held.x + 40, held.y + 60});
    tick();
    EXPECT_NEAR(dot(getWay(), getWay()), dot(getWay(), {40, -60}), 0.1f); // as near as it can come
    EXPECT_GT(length(getWay()), 50);
}

// In front of a wardrobe: the floor below what is pressed on follows the pointer.
TEST_F(InstanceToolsTest, HoldOnTheFloorWhatStandsAboveTheEye)
{
    instance.setScales({1, 1, 2});
    for (const float pitch : {0.0f, 0.3f})
        for (const float height : {-0.4f, 0.3f, 1.8f}) {
            camera.setPosition({15, 0.5f, 0});
            camera.setOrientation({0, pitch, 0});
            const PixelPoint held = pixelOf({1, 0, height});
            choose(ToolId::InstanceHorizontalPlaneMove);
            press(held);
            move({held.x, held.y + 20});
            tick();
            const Vect3 foot{1, 0, -2};
            const Vect2 way = PictureOf(player.view, foot + instance.getPosition()).place() -
                              PictureOf(player.view, foot).place();
            EXPECT_NEAR(way.y, -20, 0.1f) << height << ' ' << pitch;
            EXPECT_GT(instance.getPosition().x, 0.5f) << height << ' ' << pitch;
            pressKey(key::Escape);
            release(held);
        }
}

// Whatever a plane looks like from there: a few pixels are a short way, and back is back.
TEST_F(InstanceToolsTest, GoNoFartherThanItLooks)
{
    constexpr int Rounds = 4000;
    Dice dice(30);
    int drags = 0;
    for (int round = 0; round < Rounds; ++round) {
        const float size = std::exp(dice.between(-7, 7)), height = dice.between(0.2f, 4);
        instance.setSize(size);
        instance.setScales({1, 1, height});
        camera.setPerspective(dice.below(2) == 0);
        camera.setScale(25 / size);
        camera.setOrientation(
            {dice.between(0, TwoPi), dice.below(3) == 0 ? 0 : dice.between(-1.5f, 1.5f), 0});
        const Vect3 seen{dice.between(-3, 3), dice.between(-4, 4), dice.between(5, 20)};
        camera.setPosition(-seen * size * inverse(Mat4{camera.viewTransform().linear, {}}));
        const PixelPoint held = pixelOf({0, 0, dice.between(-height, height) * size});
        const std::optional<Pick> pick = pickUnder(player.view, held);
        choose(dice.below(2) == 0 ? ToolId::InstanceHorizontalPlaneMove : ToolId::InstanceFrontalPlaneMove);
        press(held);
        move({held.x + 8, held.y});
        if (pick && player.view.isDragging()) {
            ++drags;
            const PixelPoint there{held.x + int(dice.below(15)) - 7, held.y + int(dice.below(15)) - 7};
            move(there);
            tick();
            const float pixel = camera.hasPerspective() ? pick->point.z / camera.scaledFocalLength(400)
                                                        : 1 / camera.getScale();
            EXPECT_LE(length(instance.getPosition()), 15 * pixel * distance(held, there))
                << "from " << vector3ToText(camera.getPosition() / size) << " with "
                << vector3ToText(camera.getOrientation()) << " to "
                << vector3ToText(instance.getPosition() / size);
            move(held);
        }
        release(held);
        EXPECT_EQ(instance.getPosition(), Vect3());
    }
    EXPECT_GT(drags, Rounds / 2);
}

// The host may zoom whenever the user turns the wheel.
TEST_F(InstanceToolsTest, StayWithThePointerWhenTheCameraMoves)
{
    for (const bool hasPerspective : {true, false}) {
        camera.setPosition({10, 0, 6});
        camera.setOrientation({0, 0.5f, 0});
        camera.setPerspective(hasPerspective);
        camera.setScale(40);
        const PixelPoint held = pixelOf({0, 0, 1});
        hold(held);
        choose(ToolId::InstanceHorizontalPlaneMove);
        press(held);
        move({held.x + 40, held.y + 30});
        tick();
        camera.setFocalLength(camera.getFocalLength() * 1.5f);
        camera.setScale(60);
        camera.setPosition({9, 1, 6});
        tick();
        EXPECT_NEAR(getWay().x, 40, 0.01f) << hasPerspective;
        EXPECT_NEAR(getWay().y, -30, 0.01f) << hasPerspective;
        pressKey(key::Escape);
        EXPECT_EQ(instance.getPosition(), Vect3());
    }
}

TEST_F(InstanceToolsTest, TurnAndResize)
{
    const struct {
        ToolId tool;
        Vect3 angles;
        float size;
    } cases[] = {
        {ToolId::InstanceHorizontalRotate, {0.75f, 0, 0}, 1},
        {ToolId::InstanceVerticalRotate, {0, 0.3f, 0}, 1},
        {ToolId::InstanceRotate, {0.75f, 0.3f, 0}, 1},
        {ToolId::InstanceSizing, {}, std::exp(0.5f)},
    };
    instance.setOrientation({0.2f, 0.1f, 0.4f});
    for (const auto& c : cases) {
        choose(c.tool);
        press(Middle);
        move({Middle.x + 100, Middle.y - 40});
        tick();
        const Vect3 turn = instance.getOrientation() - Vect3{0.2f, 0.1f, 0.4f};
        EXPECT_TRUE(vectorsNear(turn, c.angles, 1e-6f)) << c.tool;
        EXPECT_FLOAT_EQ(instance.getSize(), c.size) << c.tool;
        release(Middle);
        EXPECT_EQ(instance.getOrientation(), (Vect3{0.2f, 0.1f, 0.4f})) << c.tool;
        EXPECT_EQ(instance.getSize(), 1) << c.tool;
    }
}

TEST_F(InstanceToolsTest, MoveAlongAndTurnAboutAnAxisOfTheInstance)
{
    camera.setPerspective(false);
    camera.setScale(25);
    instance.setOrientation({0.3f, 0.2f, 0.1f});
    const Mat3 axes = eulerToFrameMatrix(instance.getOrientation());
    const struct {
        ToolId slide, turn;
        int axis, chosen;
    } cases[] = {
        {ToolId::InstanceMoveSingleAxis, ToolId::InstanceRotateSingleAxis, 0, 0},
        {ToolId::InstanceMoveSingleAxis, ToolId::InstanceRotateSingleAxis, 1, 1},
        {ToolId::InstanceMoveSingleAxis, ToolId::InstanceRotateSingleAxis, 2, 2},
        {ToolId::SOMoveLocalX, ToolId::SORotateLocalX, 0, 1},
        {ToolId::SOMoveLocalY, ToolId::SORotateLocalY, 1, 2},
        {ToolId::SOMoveLocalZ, ToolId::SORotateLocalZ, 2, 0},
    };
    for (const auto& [slide, turn, axis, chosen] : cases) {
        player.view.getInput().setAxis(chosen);
        choose(slide);
        press(Middle);
        move({Middle.x + 10, Middle.y - 20});
        tick();
        EXPECT_NEAR(length(cross(instance.getPosition(), axes[axis])), 0, 1e-5f) << slide << axis;
        EXPECT_NEAR(dot(look(), look()), dot(look(), {10, 20}), 0.01f) << slide; // as near as it can come
        EXPECT_GT(length(look()), 5) << slide << axis;
        pressKey(key::Escape);
        release(Middle);

        choose(turn);
        press(Middle);
        move({Middle.x + 40, Middle.y - 50});
        tick();
        const Mat3 turned = eulerToFrameMatrix(instance.getOrientation());
        const int next = (axis + 1) % 3, last = (axis + 2) % 3;
        EXPECT_TRUE(vectorsNear(turned[axis], axes[axis], 1e-5f)) << turn << axis;
        EXPECT_TRUE(
            vectorsNear(turned[next], axes[next] * std::cos(0.3f) + axes[last] * std::sin(0.3f), 1e-5f))
            << turn << axis;
        pressKey(key::Escape);
        release(Middle);
    }
}

TEST_F(InstanceToolsTest, ChooseTheAxisThatIsClickedOn)
{
    // Seen from the front, y points to the right and z up. Both end within the box: a click beside it selects
    // nothing.
    choose(ToolId::InstanceMoveSingleAxis);
    click({Middle.x + 20, Middle.y});
    EXPECT_EQ(player.view.getInput().getAxis(), 0); // the axes are not shown
    player.view.getSettings().symbols.axes = true;
    click({Middle.x + 20, Middle.y + 3});
    EXPECT_EQ(player.view.getInput().getAxis(), 1);
    click({5, 5});
    EXPECT_EQ(player.view.getInput().getAxis(), 1);
    choose(ToolId::InstanceRotateSingleAxis);
    click({Middle.x - 3, Middle.y - 20});
    EXPECT_EQ(player.view.getInput().getAxis(), 2);
    click({Middle.x - 20, Middle.y + 20}); // away from all: nearest to the origin, where the first one wins
    EXPECT_EQ(player.view.getInput().getAxis(), 0);
}

TEST_F(InstanceToolsTest, AimAtWhatIsPointedAt)
{
    SO& target = *scene.createSO(&box);
    target.setPosition({0, 3, 0});
    const PixelPoint there = pixelOf({1, 3, 0});
    const auto aim = [&] { return eulerToFrameMatrix(instance.getOrientation()).z; };
    const Vect3 expected = normalised(Vect3{1, 3, 0});

    choose(ToolId::InstanceAimAt);
    drag(Middle, there);
    EXPECT_EQ(instance.getOrientation(), Vect3()); // nothing has been selected
    click(Middle);
    EXPECT_EQ(camera.getCurrentSO(), &instance);
    tick();
    EXPECT_EQ(player.pane->cursor, Cursor::Cross);
    click(there);
    EXPECT_TRUE(vectorsNear(aim(), expected, 0.02f));
    tick();
    EXPECT_EQ(player.pane->cursor, Cursor::Arrow);
    EXPECT_EQ(camera.getCurrentSO(), &instance);

    instance.setOrientation({});
    click(Middle);
    press(Middle);
    move(there);
    tick();
    EXPECT_TRUE(vectorsNear(aim(), expected, 0.02f));
    pressKey(key::Escape);
    EXPECT_EQ(instance.getOrientation(), Vect3());
    release(there);

    // On a hook of something that is turned.
    SO& shelf = *scene.createSO(&scene.getUniverse()->objects.add("Shelf"));
    shelf.setOrientation({0.7f, 0.3f, 0});
    ParentHookReference& place = shelf.getObject()->addParentHook(1, {}, {}, false);
    ASSERT_TRUE(instance.attachTo(shelf, place, box.addChildHook(1, {}, {}, true, false)));
    click(Middle);
    drag(Middle, there);
    EXPECT_TRUE(vectorsNear(normalised(instance.getMatrix().linear.z), expected, 0.02f));
}

TEST_F(InstanceToolsTest, MoveAlongTheHookThatTheInstanceHangsOn)
{
    SO& shelf = *scene.createSO(&scene.getUniverse()->objects.add("Shelf"));
    shelf.setOrientation({Pi / 2, 0, 0}); // its x axis runs along the scene's y
    ParentHookReference& place = shelf.getObject()->addParentHook(1, {}, {}, false);
    ChildHookReference& back = box.addChildHook(1, {}, {}, true, false);
    ASSERT_TRUE(instance.attachTo(shelf, place, back));
    hold(Middle);
    choose(ToolId::InstanceHorizontalPlaneMove);
    drag(Middle, {Middle.x + 30, Middle.y});
    EXPECT_NEAR(getWay().x, 30, 0.01f);
    EXPECT_EQ(instance.getPosition().y, 0);

    instance.setOrientation({0.3f, 0, 0});
    hold(Middle);
    choose(ToolId::InstanceMoveSingleAxis);
    drag(Middle, {Middle.x - 30, Middle.y});
    EXPECT_NEAR(getWay().x, -30, 0.01f);
    EXPECT_EQ(instance.getPosition().y, 0);
}

TEST_F(InstanceToolsTest, SnapToTheHotSpotsOfNeighbours)
{
    camera.setPerspective(false);
    camera.setScale(20);
    QorObject& shelf = universe.objects.add("Shelf");
    SO& neighbour = *scene.createSO(&shelf);
    shelf.newHotSpot().setPosition({0, 2, 0.5f});
    box.newHotSpot();
    PlayerSettings& settings = player.settings;
    settings.snapDistance = 1;
    const auto placeAt = [&](int pixels) {
        move({Middle.x + pixels, Middle.y});
        tick();
        return instance.getPosition();
    };
    for (const ToolId tool : {ToolId::InstanceHorizontalMove, ToolId::InstanceMoveSingleAxis}) {
        choose(tool);
        player.view.getInput().setAxis(1);
        press(Middle);
        EXPECT_TRUE(vectorsNear(placeAt(16), {0, 0.8f, 0}, 1e-5f)) << tool;
        EXPECT_TRUE(vectorsNear(placeAt(30), {0, 2, 0.5f}, 1e-5f)) << tool;
        EXPECT_TRUE(vectorsNear(placeAt(60), {0, 3, 0}, 1e-5f)) << tool;
        settings.snapMoves = false;
        EXPECT_TRUE(vectorsNear(placeAt(30), {0, 1.5f, 0}, 1e-5f)) << tool;
        settings.snapMoves = true;

        // Only what is dragged does, whatever a script makes the current one.
        camera.setCurrentSO(&neighbour);
        EXPECT_TRUE(vectorsNear(placeAt(31), {0, 1.55f, 0}, 1e-5f)) << tool;
        EXPECT_EQ(neighbour.getPosition(), Vect3()) << tool;
        release(Middle);
        EXPECT_EQ(instance.getPosition(), Vect3()) << tool;
    }
}

TEST_F(InstanceToolsTest, RefuseWhatCannotBeMoved)
{
    const auto isMoved = [&](ToolId tool) {
        choose(tool);
        player.heard.clear();
        drag(Middle, {Middle.x + 30, Middle.y});
        const bool moved = instance.getPosition() != Vect3();
        EXPECT_EQ(player.heard.empty(), !moved) << tool;
        instance.setPosition({});
        return moved;
    };
    EXPECT_TRUE(isMoved(ToolId::InstanceHorizontalMove));
    EXPECT_FALSE(isMoved(ToolId::InstanceDepthMove)); // towards the eye
    instance.setFrozen(true);
    EXPECT_FALSE(isMoved(ToolId::InstanceHorizontalMove));
    instance.setFrozen(false);
    instance.setSelectable(false);
    EXPECT_FALSE(isMoved(ToolId::InstanceHorizontalMove));
    player.settings.experiencing = false;
    EXPECT_TRUE(isMoved(ToolId::InstanceHorizontalMove));
}

TEST_F(InstanceToolsTest, LeaveACopyAndTakeItBack)
{
    choose(ToolId::InstanceHorizontalMove);
    devices.keys.insert(key::Control);
    drag(Middle, {Middle.x + 30, Middle.y});
    ASSERT_EQ(scene.getSOs().count(), 2u);
    EXPECT_EQ(scene.getSOs().getLast()->getPosition(), Vect3());
    EXPECT_EQ(camera.getCurrentSO(), &instance);
    EXPECT_GT(instance.getPosition().y, 0);

    // Dropped behind the eye, which a host has moved meanwhile.
    const Vect3 start = instance.getPosition();
    universe.animation.setRecording(true);
    choose(ToolId::InstanceHorizontalMove);
    scene.removeSO(*scene.getSOs().getLast());
    press(Middle);
    move({Middle.x + 30, Middle.y});
    camera.setPosition({-10, 0, 0});
    release({Middle.x + 30, Middle.y});
    EXPECT_EQ(instance.getPosition(), start);
    EXPECT_EQ(scene.getSOs().count(), 1u);
    EXPECT_FALSE(instance.animatedPosition().getTrack());
}

// The host shows something beside the view, which the user still sees well, and then leaves nothing of it.
TEST_F(InstanceToolsTest, MoveNothingWhenTheWindowChanges)
{
    for (const bool hasPerspective : {true, false})
        for (const ToolId tool : {ToolId::InstanceFrontalPlaneMove, ToolId::InstanceHorizontalMove}) {
            SCOPED_TRACE(hasPerspective);
            player.pane->size = {400, 300};
            camera.setPerspective(hasPerspective);
            camera.setScale(30);
            instance.setPosition({});
            choose(tool);
            const auto placeAt = [&](int right) {
                move({Middle.x + right, Middle.y - 20});
                tick();
                return instance.getPosition();
            };
            press(Middle);
            const Vect3 before = placeAt(60);
            player.pane->size = {300, 280};
            EXPECT_TRUE(vectorsNear(placeAt(60), before, 1e-4f)) << tool;
            const float step = placeAt(70).y - before.y;
            EXPECT_NEAR(step * PictureOf(player.view, {1, 0, 0}).wayOf({0, 1, 0}).x, 10, 0.01f) << tool;

            const Vect3 last = instance.getPosition();
            player.pane->size = {3, 2};
            EXPECT_EQ(placeAt(90), last) << tool;
            EXPECT_FALSE(player.view.isDragging());
            release(Middle);
        }
}

TEST_F(InstanceToolsTest, SelectWhatIsClickedOn)
{
    QorMaterial& oak = universe.materials.add("Oak");
    instance.setMaterial(&oak);
    choose(ToolId::InstanceHorizontalMove);
    click(Middle);
    EXPECT_EQ(camera.getCurrentSO(), &instance);
    EXPECT_EQ(universe.materials.getCurrent(), &oak);
    EXPECT_THAT(player.heard, ElementsAre("ToolClickStarting", "ToolClickFinished"));
    click({5, 5});
    EXPECT_EQ(camera.getCurrentSO(), nullptr);
    EXPECT_EQ(player.heard.size(), 3u);

    click(Middle);
    choose(ToolId::InstanceVerticalMove);
    EXPECT_EQ(camera.getCurrentSO(), &instance);
    choose(ToolId::CameraOrbit);
    EXPECT_EQ(camera.getCurrentSO(), nullptr);
    camera.setCurrentSO(&instance);
    tick();
    EXPECT_EQ(camera.getCurrentSO(), nullptr);
}

TEST_F(InstanceToolsTest, TellTheHostWhatIsPicked)
{
    choose(ToolId::PickObject);
    click(Middle);
    EXPECT_THAT(player.heard, ElementsAre("ToolClickStarting"));
    box.setFlag(QorObject::Pickable, true);
    scene.setFlag(QorObject::Pickable, true);
    click(Middle);
    EXPECT_EQ(player.heard[2], "PickObject Box");
    choose(ToolId::PickPoint);
    camera.setViewWidth(250);
    click(Middle);
    ASSERT_EQ(player.heard.size(), 3u);
    EXPECT_TRUE(player.heard[1].starts_with("Pick 1,")) << player.heard[1];
}

} // namespace
} // namespace qorin
