// Walking and flying: the pointer is held somewhere, and time goes by.
#include "core/angles.h"
#include "tests/tools/tool_test.h"

#include <cmath>

namespace qorin {
namespace {

class SteeringToolsTest : public ToolTest {
protected:
    SteeringToolsTest()
    {
        player.settings.maxWalkSpeed = 0.01f;
        player.settings.walkDistanceToGround = 2;
    }

    // From the press on, to the right and up.
    void hold(ToolId tool, int right, int up)
    {
        choose(tool);
        press({600, 600});
        move({600 + right, 600 - up});
    }
    void wait(double milliseconds)
    {
        devices.time += milliseconds;
        tick();
    }
    void expectPosition(const Vect3& expected)
    {
        EXPECT_TRUE(vectorsNear(camera.getPosition(), expected, 1e-4f))
            << vector3ToText(camera.getPosition()) << " instead of " << vector3ToText(expected);
    }
};

TEST_F(SteeringToolsTest, GoOnWhileTheButtonIsHeld)
{
    constexpr double Week = 7 * 24 * 3600 * 1000.0;
    for (const double start : {0.0, Week}) {
        devices.time = start;
        camera.setPosition({10, 0, 5});
        camera.setOrientation({});
        hold(ToolId::CameraFreeWalk, 0, 500);
        const int asked = player.ticksAsked;
        wait(4);
        expectPosition({10, 0, 5});
        wait(4);
        expectPosition({9.96f, 0, 5});
        EXPECT_EQ(player.ticksAsked, asked + 2); // nothing else would bring one while the pointer rests
        wait(92);
        expectPosition({9.5f, 0, 5});
        pressKey(key::Escape);
        expectPosition({10, 0, 5});
        release({600, 100});
    }
}

TEST_F(SteeringToolsTest, LookUpAndDownInsteadOfWalking)
{
    camera.setPosition({10, 0, 5});
    hold(ToolId::CameraFreeWalk, 100, 500);
    wait(100);
    const Vect3 place = camera.getPosition();
    const float turned = camera.getOrientation().x;
    EXPECT_FLOAT_EQ(turned, -0.1f * 100 * Pi / 1500);
    devices.keys = {key::Space};
    wait(100); // the stick has come back to the middle
    EXPECT_EQ(camera.getOrientation().y, 0);
    move({700, 0}); // 100 higher, and not a tenth of that
    wait(100);
    EXPECT_FLOAT_EQ(camera.getOrientation().y, -0.1f * 100 * Pi / 1500);
    wait(1e5);
    EXPECT_GE(camera.getOrientation().y, -Pi / 2);
    EXPECT_EQ(camera.getPosition(), place);
    devices.keys = {};
    devices.buttons.insert(Button::Right);
    move({700, -100});
    wait(10);
    EXPECT_EQ(camera.getPosition(), place);
}

// A floor with a low step on it, and behind it a wall.
TEST_F(SteeringToolsTest, FollowTheGround)
{
    const Box3 ground{{-8, -20, -1}, {20, 20, 0}};
    QorObject& floor = universe.objects.add("Floor");
    floor.setShape(&buildMeshShape(universe, "Floor", {ground.corners(), BoxFaces}));
    scene.createSO(&floor);
    instance.setPosition({4, 0, -0.6f});
    scene.createSO(&box)->setPosition({-4, 0, 0});

    const auto walkFrom = [&](const Vect3& start, int ticks) {
        camera.setPosition(start);
        hold(ToolId::CameraWalk, 0, 1000);
        for (int i = 0; i < ticks; ++i)
            wait(100);
        release({600, -400});
        return camera.getPosition();
    };
    const auto expectNear = [](const Vect3& actual, const Vect3& expected) {
        EXPECT_TRUE(vectorsNear(actual, expected, 0.07f)) // a step's length
            << vector3ToText(actual) << " instead of " << vector3ToText(expected);
    };
    expectNear(walkFrom({10, 0, 9}, 1), {9, 0, 2});
    expectNear(walkFrom({10, 0, 2}, 6), {4, 0, 2.4f});
    expectNear(walkFrom({10, 0, 2}, 8), {2, 0, 2});
    expectNear(walkFrom({10, 0, 2}, 20), {-3, 0, 2});         // before the wall
    expectNear(walkFrom({10, 0.97f, 2}, 15), {-5, 1.03f, 2}); // around its corner
    expectNear(walkFrom({10, 5, 2}, 30), {-8, 5, 2});         // where the floor ends
    expectNear(walkFrom({30, 5, 2}, 3), {30, 5, 2});          // where there is none
}

TEST_F(SteeringToolsTest, FlyWhereTheCameraLooks)
{
    const float fullSpeed = std::sqrt(3.0f) * 0.0005f;
    hold(ToolId::CameraFly, 200, -100);
    wait(100);
    const float yaw = -0.2f * 100 * Pi / 2000, pitch = 0.1f * 100 * Pi / 2000;
    EXPECT_TRUE(vectorsNear(camera.getOrientation(), {yaw, pitch, 0}, 1e-6f));
    release({800, 700});

    for (const int up : {1000, -1000}) {
        camera.setOrientation({Pi / 2, 0, 0});
        camera.setPosition({});
        devices.position = {};
        choose(ToolId::CameraFly);
        press({600, 500});
        devices.buttons.insert(Button::Right);
        devices.screen = {3000, 3000};
        move({600, 500 - up});
        wait(1000);
        const float power = std::copysign(std::expm1(2.5f) / std::expm1(5.0f), static_cast<float>(up));
        expectPosition(Vect3{0, -1, 0} * (power + 0.002f) * fullSpeed * 1000);
        EXPECT_EQ(camera.getOrientation(), (Vect3{Pi / 2, 0, 0}));
        release({600, 500 - up});
    }
}

} // namespace
} // namespace qorin
