#include "core/angles.h"
#include "tests/tools/tool_test.h"
#include "tools/travel_drag.h"
#include "tools/under_pointer.h"

#include <cmath>

namespace qorin {
namespace {

void expectNear(const Vect3& actual, const Vect3& expected, const auto& what)
{
    EXPECT_TRUE(vectorsNear(actual, expected, 1e-5f))
        << what << ": " << vector3ToText(actual) << " instead of " << vector3ToText(expected);
}

class CameraToolsTest : public ToolTest {};

// A way of 30 to the right and 50 up. It is only the way that counts.
TEST_F(CameraToolsTest, MoveByTheWayOfThePointer)
{
    const float step = 0.0004f * std::sqrt(12.0f), turn = 0.0075f, growth = std::exp(0.25f);
    enum { Both, Perspective, Parallel };
    const struct {
        ToolId tool;
        int projection;
        Vect3 move, angles;
        float focalLength = 1, scale = 1;
    } cases[] = {
        {ToolId::CameraMove, Perspective, {-50 * step, 0, 0}, {}},
        {ToolId::CameraPlaneMove, Perspective, {-50 * step, 30 * step, 0}, {}},
        {ToolId::CameraFrontalMove, Both, {0, 30 * step, 50 * step}, {}},
        {ToolId::CameraHorizontalMove, Both, {0, 30 * step, 0}, {}},
        {ToolId::CameraVerticalMove, Both, {0, 0, 50 * step}, {}},
        {ToolId::CameraLookAt, Both, {}, {-30 * turn, -50 * turn, 0}},
        {ToolId::CameraLeftRight, Both, {}, {-30 * turn, 0, 0}},
        {ToolId::CameraUpDown, Both, {}, {0, -50 * turn, 0}},
        {ToolId::CameraRoll, Both, {}, {0, 0, -30 * turn}},
        {ToolId::CameraZoom, Perspective, {}, {}, growth, 1},
        {ToolId::CameraZoom, Parallel, {}, {}, 1, growth},
    };
    for (const auto& c : cases)
        for (const bool hasPerspective : {true, false}) {
            if (c.projection == (hasPerspective ? Parallel : Perspective))
                continue;
            camera.setPerspective(hasPerspective);
            const VisuParamsAttributes start = camera;
            choose(c.tool);
            press({10, 200});
            move({300, 20});
            tick();
            move({40, 150});
            tick();
            expectNear(camera.getPosition() - start.getPosition(), c.move, c.tool);
            expectNear(camera.getOrientation() - start.getOrientation(), c.angles, c.tool);
            EXPECT_FLOAT_EQ(camera.getFocalLength(), start.getFocalLength() * c.focalLength) << c.tool;
            EXPECT_FLOAT_EQ(camera.getScale(), start.getScale() * c.scale) << c.tool;

            pressKey(key::Escape);
            release({40, 150});
            EXPECT_EQ(camera.getPosition(), start.getPosition()) << c.tool;
            EXPECT_EQ(camera.getOrientation(), start.getOrientation()) << c.tool;
            EXPECT_EQ(camera.getFocalLength(), start.getFocalLength()) << c.tool;
            EXPECT_EQ(camera.getScale(), start.getScale()) << c.tool;
        }
}

TEST_F(CameraToolsTest, GoToWhatIsClickedOn)
{
    instance.setPosition({0, 2, 1}); // the face towards the camera is at x = 1, nine away
    const auto clickOnFace = [&](ToolId tool) {
        camera.setPosition({10, 0, 0});
        camera.setOrientation({});
        choose(tool);
        // The pixel whose middle shows the point (1, 2, 1).
        const float focal = camera.scaledFocalLength(400) / 9;
        click({static_cast<int>(200 + 2 * focal), static_cast<int>(150 - focal)});
    };
    constexpr float Pixel = 9 / 280.0f;
    const auto expectPosition = [&](const Vect3& expected) {
        EXPECT_TRUE(vectorsNear(camera.getPosition(), expected, Pixel))
            << vector3ToText(camera.getPosition());
    };
    clickOnFace(ToolId::CameraMove);
    expectPosition({5.5f, 1, 0.5f});
    clickOnFace(ToolId::CameraFrontalMove);
    expectPosition({10, 2, 1});
    clickOnFace(ToolId::CameraVerticalMove);
    expectPosition({10, 0, 1});
    clickOnFace(ToolId::CameraLookAt);
    expectPosition({10, 0, 0});
    const Vect3 seen = Vect3{1, 2, 1} * camera.viewTransform();
    EXPECT_NEAR(seen.x, 0, Pixel);
    EXPECT_NEAR(seen.y, 0, Pixel);

    camera.setPerspective(false);
    camera.setOrientation({});
    camera.setPosition({10, 0, 0});
    camera.setScale(20);
    choose(ToolId::CameraFrontalMove);
    click({260, 111});
    EXPECT_EQ(camera.getPosition(), (Vect3{10, 3, 2}));
    camera.setViewWidth(1000); // a pixel shows twice as much
    click({260, 111});
    EXPECT_EQ(camera.getPosition(), (Vect3{10, 9, 6}));
}

TEST_F(CameraToolsTest, KeepTheCenterOfAnOrbitInItsPlace)
{
    scene.createSO(&box)->setPosition({0, 4, 0}); // the middle of both is at y = 2
    PlayerSettings& settings = player.settings;
    settings.orbitCenter = {3, -5, 8};
    const struct {
        ToolId tool;
        OrbitMode mode;
        PixelPoint press;
        Vect3 center;
    } cases[] = {
        {ToolId::CameraOrbit, OrbitMode::Pick, {200, 150}, {1, 0, 0}},
        {ToolId::CameraOrbit, OrbitMode::Pick, {5, 5}, {0, 2, 0}}, // where nothing is
        {ToolId::CameraOrbit, OrbitMode::Position, {200, 150}, {3, -5, 8}},
        {ToolId::CameraOrbit, OrbitMode::ObjectCenter, {200, 150}, {0, 2, 0}},
        {ToolId::CameraOrbitCenter, OrbitMode::Position, {200, 150}, {0, 2, 0}},
    };
    for (const auto& c : cases)
        for (const bool hasPerspective : {true, false}) {
            camera.resetToDefault();
            camera.setPosition({10, 0, 0});
            camera.setPerspective(hasPerspective);
            camera.setScale(30);
            settings.orbitMode = c.mode;
            choose(c.tool);
            const Vect3 before = c.center * camera.viewTransform();
            drag(c.press, {c.press.x + 40, c.press.y + 20});
            expectNear(camera.getOrientation(), {-0.3f, 0.15f, 0}, c.tool);
            const Vect3 after = c.center * camera.viewTransform();
            EXPECT_TRUE(vectorsNear(after, before, 0.02f)) << c.tool << ' ' << vector3ToText(after);
        }

    // On its head, the camera turns the other way.
    camera.setOrientation({0, Pi, 0});
    choose(ToolId::CameraOrbitCenter);
    drag({200, 150}, {240, 150});
    EXPECT_FLOAT_EQ(camera.getOrientation().x, 0.3f);
}

TEST_F(CameraToolsTest, CarryAlongWhatIsPressedOn)
{
    for (const bool hasPerspective : {true, false}) {
        camera.setPerspective(hasPerspective);
        camera.setPosition({10, 0, 0});
        camera.setScale(20);
        camera.setViewWidth(400);
        choose(ToolId::CameraPan);
        drag({200, 149}, {240, 129});
        const Vect3 seen = Vect3{1, 0, 0} * camera.viewTransform(); // on the face of the box
        const float factor = hasPerspective ? camera.scaledFocalLength(400) / seen.z : 20;
        EXPECT_NEAR(seen.x * factor, 40, 0.01f);
        EXPECT_NEAR(seen.y * factor, 20, 0.01f);
    }
    camera.setPerspective(true);
    camera.setPosition({-10, 0, 0});
    drag({200, 149}, {240, 129}); // all is behind the eye
    EXPECT_EQ(camera.getPosition(), (Vect3{-10, 0, 0}));
}

TEST_F(CameraToolsTest, GoNaturallyTowardsWhatIsPressedOn)
{
    instance.setPosition({0, 2, 1});
    // On its face, which is at x = 1.
    const Vect2 offset = Vect2{2, 1} * (camera.scaledFocalLength(400) / 9);
    const PixelPoint onFace{200 + static_cast<int>(offset.x), 150 - static_cast<int>(offset.y)};
    const struct {
        const char* what;
        PixelPoint press;
        int up;
        Vect2 range;
        Vect3 position;
    } cases[] = {
        {"to before it", onFace, 2000, {3, 100}, {4, 2, 1}},
        {"not sideways", onFace, 2000, {8.9f, 100}, {9.6f, 0.08f, 0.04f}},
        {"not back to where it should have stayed", onFace, 2000, {9.9f, 100}, {10, 0, 0}},
        {"no leap to a far target", onFace, 6, {1, 2}, {9.88f, 0.03f, 0.015f}},
        {"to the middle of all", {5, 5}, 2000, {3, 100}, {0, 0, 0}},
        {"ahead where nothing is deep enough", {5, 5}, 2000, {30, 100}, {-20, 0, 0}},
        {"back from the middle", onFace, -2000, {3, 100}, {100, 0, 0}},
    };
    for (const auto& c : cases) {
        player.settings.naturalMoveRange = c.range;
        choose(ToolId::CameraNaturalMove);
        press(c.press);
        move({c.press.x, c.press.y - c.up});
        tick();
        EXPECT_TRUE(vectorsNear(camera.getPosition(), c.position, 0.05f))
            << c.what << ": " << vector3ToText(camera.getPosition());
        pressKey(key::Escape);
        release(c.press);
    }

    camera.setPerspective(false);
    const auto expectAfter = [&](float scale, int up, float newScale, const Vect3& position) {
        camera.setScale(scale);
        press({200 + static_cast<int>(2 * scale), 151 - static_cast<int>(scale)});
        move({200, 149 - up});
        tick();
        EXPECT_NEAR(camera.getScale(), newScale, 1e-5f);
        EXPECT_TRUE(vectorsNear(camera.getPosition(), position, 0.5f / scale))
            << vector3ToText(camera.getPosition());
        pressKey(key::Escape);
        release({200, 149});
    };
    expectAfter(5, 2000, 10, {10, 2, 1});
    expectAfter(5, -2000, 0.1f, {10, 0, 0});
    expectAfter(40, 2000, 40, {10, 0, 0});
}

TEST_F(CameraToolsTest, ChangeThePerspectiveAndKeepTheSize)
{
    choose(ToolId::CameraSmartPerspective);
    const struct {
        PixelPoint press;
        float target; // its x
        int way;
        float focalLength;
    } cases[] = {
        {Middle, 1, 200, 731.077f}, {Middle, 1, -50, 280.975f}, {{5, 5}, 0, 200, 731.077f},
        {Middle, 1, 0, 350},        {Middle, 1, 3000, 2500},    {Middle, 1, -3000, 125},
    };
    for (const auto& c : cases) {
        press(c.press);
        move({c.press.x + 10, c.press.y}); // which begins the drag
        move({c.press.x + c.way / 2, c.press.y - (c.way - c.way / 2)});
        tick();
        const float focalLength = camera.getFocalLength(), factor = focalLength / 350;
        EXPECT_NEAR(focalLength, c.focalLength, 0.001f);
        expectNear((camera.getPosition() - Vect3{c.target, 0, 0}) / factor, {10 - c.target, 0, 0},
                   "Distance");
        pressKey(key::Escape);
        release(c.press);
        EXPECT_EQ(camera.getFocalLength(), 350);
    }
    camera.setPerspective(false);
    player.heard.clear();
    drag(Middle, {300, 149});
    EXPECT_TRUE(player.heard.empty());
}

TEST_F(CameraToolsTest, CutAwayWhatIsInFront)
{
    SO& behind = *scene.createSO(&box);
    behind.setPosition({-5, 0, 0});
    choose(ToolId::CameraClip);
    click({5, 5});
    EXPECT_FALSE(camera.hasFrontClip());
    EXPECT_EQ(player.heard, std::vector<Str>{"ToolClickStarting"});
    click(Middle);
    EXPECT_TRUE(camera.hasFrontClip());
    const auto isSeen = [&](const SO& wanted) {
        const std::optional<Pick> pick = pickUnder(player.view, Middle);
        return pick && pick->instance == &wanted;
    };
    EXPECT_TRUE(isSeen(behind));

    const float distance = camera.getClipDistance();
    drag(Middle, {Middle.x + 70, Middle.y + 40});
    EXPECT_FLOAT_EQ(camera.getClipDistance(), distance * std::exp(-0.2f));
    EXPECT_TRUE(isSeen(instance));
}

// What is cut away follows the pointer from its first step on, wherever the eye is.
TEST_F(CameraToolsTest, BeginTheCutWhereTheSceneBegins)
{
    const float near = 10 - box.getBox().max.x;
    const struct {
        float eye, former, expected;
        bool isClipped;
    } cases[] = {
        {10, 0, near, false},
        {10, 0, near, true},
        {10, near + 3, near, false}, // a distance that has no effect
        {10, near + 0.5f, near + 0.5f, true},
        {0, 0, sizeOfScene(camera) / 100, false}, // in the middle of it all
    };
    choose(ToolId::CameraClip);
    for (const auto& c : cases) {
        camera.setPosition({c.eye, 0, 0});
        camera.setFrontClip(c.isClipped);
        camera.setClipDistance(c.former);
        drag(Middle, {Middle.x, Middle.y - 20});
        EXPECT_TRUE(camera.hasFrontClip());
        EXPECT_FLOAT_EQ(camera.getClipDistance(), c.expected * std::exp(0.1f)) << c.eye << ' ' << c.former;

        // There and back.
        camera.setFrontClip(c.isClipped);
        camera.setClipDistance(c.former);
        press(Middle);
        move({Middle.x, Middle.y - 20});
        tick();
        release(Middle);
        EXPECT_EQ(camera.hasFrontClip(), c.isClipped) << c.eye << ' ' << c.former;
        EXPECT_EQ(camera.getClipDistance(), c.former) << c.eye;
    }
}

TEST_F(CameraToolsTest, SetTheDistanceOfTheEyes)
{
    choose(ToolId::CameraStereoStrength);
    press(Middle);
    const auto after = [&](int right, int up) {
        move({Middle.x + right, Middle.y - up});
        tick();
        return camera.getEyesSeparation();
    };
    EXPECT_FLOAT_EQ(after(100, 50), 0.05f);
    EXPECT_FLOAT_EQ(after(1000, 50), 0.2f);
    EXPECT_FLOAT_EQ(after(900, 50), 0.18f); // at once
    release({Middle.x + 900, Middle.y - 50});
    click(Middle);
    EXPECT_FLOAT_EQ(camera.getEyesSeparation(), 0.02f);
}

TEST_F(CameraToolsTest, MagnifyAFrame)
{
    const auto scaleAfter = [&](PixelPoint from, PixelPoint to) {
        camera.setScale(10);
        camera.setPosition({10, 0, 0});
        press(from);
        move(to);
        tick();
        EXPECT_EQ(player.pane->figures.size(), 1u);
        EXPECT_EQ(player.pane->figures.front().to, to);
        release(to);
        EXPECT_TRUE(player.pane->figures.empty());
        return camera.getScale();
    };
    camera.setPerspective(false);
    choose(ToolId::CameraMagnify);
    EXPECT_FLOAT_EQ(scaleAfter({220, 61}, {319, 160}), 30); // a third of the height
    EXPECT_EQ(camera.getPosition(), (Vect3{10, 7, 4}));     // the frame ends with its last pixel
    EXPECT_FLOAT_EQ(scaleAfter({10, 50}, {18, 60}), 10);
    click({10, 10});
    EXPECT_FLOAT_EQ(camera.getScale(), 20);
    devices.keys.insert(key::Shift);
    click({10, 10});
    EXPECT_FLOAT_EQ(camera.getScale(), 10);
}

TEST_F(CameraToolsTest, MeasureALine)
{
    camera.setPerspective(false);
    choose(ToolId::Measure);
    const auto measured = [&](float scale, float viewWidth) {
        camera.setScale(scale);
        camera.setViewWidth(viewWidth);
        press({100, 100});
        move({130, 140});
        tick();
        const Str text = player.pane->figures.back().text;
        EXPECT_EQ(player.pane->figures.front().to, (PixelPoint{130, 140}));
        release({130, 140});
        EXPECT_TRUE(player.pane->figures.empty());
        return text;
    };
    EXPECT_EQ(measured(1, 500), "50.000 mm");
    EXPECT_EQ(measured(0.02f, 500), "2.500 m");
    EXPECT_EQ(measured(1, 1000), "100.000 mm");
}

TEST_F(CameraToolsTest, GoOnBeyondTheScreen)
{
    choose(ToolId::CameraLeftRight);
    devices.screen = {400, 300};
    press({200, 100});
    move({210, 100});
    tick();
    devices.position.x = 399; // 129 from the press
    tick();
    EXPECT_EQ(devices.position, (PixelPoint{200, 150}));
    devices.keys.insert(key::Space);
    devices.position.x = 210;
    tick();
    EXPECT_FLOAT_EQ(camera.getOrientation().x, -130 * 0.0075f);
    pressKey(key::Escape);
    EXPECT_EQ(devices.position, (PixelPoint{270, 150})); // where it was pressed
}

TEST_F(CameraToolsTest, ComeWithTheirProjection)
{
    ViewInput& input = player.view.getInput();
    const auto toolAfter = [&](bool hasPerspective) {
        camera.setPerspective(hasPerspective);
        tick();
        return input.getTool()->id;
    };
    input.setDefaultActivity();
    EXPECT_EQ(toolAfter(true), ToolId::CameraMove);
    EXPECT_EQ(toolAfter(false), ToolId::CameraFrontalMove);
    EXPECT_EQ(toolAfter(true), ToolId::CameraFrontalMove);
    choose(ToolId::CameraOrbit);
    EXPECT_EQ(toolAfter(false), ToolId::CameraOrbit);

    camera.setPerspective(true);
    player.view.renderPanorama();
    input.setDefaultActivity();
    EXPECT_EQ(input.getTool()->id, ToolId::CameraLookAt);
    player.view.dropPanorama();
    player.view.showObject(&box, IQorinView::KeepViewPoint);
    EXPECT_EQ(input.getTool()->id, ToolId::CameraMove);
}

TEST_F(CameraToolsTest, ChangeHowMuchOfTheSceneTheViewSpans)
{
    choose(ToolId::CameraViewWidthActivity);
    drag({100, 100}, {150, 50});
    EXPECT_FLOAT_EQ(camera.getViewWidth(), 500 / std::exp(0.2f));
    click({100, 100});
    EXPECT_EQ(camera.getViewWidth(), 500);
}

} // namespace
} // namespace qorin
