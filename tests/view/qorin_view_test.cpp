// What the view puts into its window and into other pictures besides the plain scene.
#include "platform/picture_files.h"
#include "scene/background.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "tests/api/fake_player.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/manual_devices.h"
#include "tests/render/is_color.h"
#include "tests/render/wall.h"
#include "tests/view/screen.h"
#include "tools/tool_table.h"
#include "view/progress_bar.h"
#include "workspace/view_settings.h"

#include <gtest/gtest.h>

#include <functional>

namespace qorin {
namespace {

struct WallPlayer : FakePlayer {
    QorUniverse* getUniverse() override { return &wall.universe; }
    IQorinView& getView() override { return view; }
    void requestTickWithin(int milliseconds) override { nextTick = milliseconds; }

    Wall wall;
    int nextTick = 0;
    Screen* const screen = new Screen;
    QorinView view{std::unique_ptr<Pane>(screen), *this};
};

// A white wall before a blue background, seen from ten away.
class QorinViewTest : public testing::Test {
protected:
    QorinViewTest()
    {
        view.showObject(wall.scene, IQorinView::KeepViewPoint);
        view.setAntialiasing(AntialiasingMode::Off);
        settings.background = {0, 0, 1};
        camera.setPosition({10, 0, 0});
    }

    const Picture24& look()
    {
        view.runFrame();
        return *player.screen->picture;
    }
    Pixel24 lookAtMiddle() { return look().getPixel({20, 15}); }

    ManualDevices devices;
    WallPlayer player;
    Wall& wall = player.wall;
    QorinView& view = player.view;
    ViewSettings& settings = view.getSettings();
    VisuParamsX& camera = view.getVisuParams();
};

bool isSame(const Picture24& a, const Picture24& b)
{
    for (int y = 0; y < a.getSize().height; ++y)
        for (int x = 0; x < a.getSize().width; ++x)
            if (a.getPixel({x, y}) != b.getPixel({x, y}))
                return false;
    return true;
}

TEST_F(QorinViewTest, ShowsWhatTheSettingsSay)
{
    QorObject& lamp = wall.universe.objects.add("Lamp");
    lamp.setShape(wall.object->getShape());
    lamp.setLightSource(&wall.universe.lightSources.add("Light"));
    wall.scene->createSO(&lamp)->setPosition({1, 1.5f, 0});
    wall.scene->addParentHook(1, {1, 0, 0}, {}, false);
    wall.scene->addChildHook(1, {1, 0, 0}, {}, false, false);
    wall.scene->newHotSpot().setPosition({1, 0, 0});
    HotSegment& segment = wall.scene->newHotSegment();
    segment.setStart({1, -1, 0});
    segment.setEnd({1, 1, 0});

    const struct {
        const char* what;
        std::function<void(ViewSettings&)> change;
        bool isInSnapshots;
    } cases[] = {
        {"axes", [](ViewSettings& s) { s.symbols.axes = true; }, false},
        {"parent hooks", [](ViewSettings& s) { s.symbols.parentHooks = true; }, true},
        {"child hooks", [](ViewSettings& s) { s.symbols.childHooks = true; }, true},
        {"hot spots", [](ViewSettings& s) { s.symbols.hotSpots = true; }, true},
        {"hot segments", [](ViewSettings& s) { s.symbols.hotSegments = true; }, true},
        {"lights", [](ViewSettings& s) { s.showsLights = true; }, true},
        {"background",
         [](ViewSettings& s) {
             s.background = {1, 0, 0};
         },
         true},
    };
    // Some of them are thin.
    view.setAntialiasing(AntialiasingMode::On);
    player.screen->size = {320, 240};
    camera.setFocalLength(1500);
    const ViewSettings plain = settings;
    const Picture24 before = look();
    const auto snapshot = view.renderPicture(player.screen->size);
    for (const auto& c : cases) {
        c.change(settings);
        EXPECT_FALSE(isSame(look(), before)) << c.what;
        EXPECT_EQ(isSame(*view.renderPicture(player.screen->size), *snapshot), !c.isInSnapshots) << c.what;
        settings = plain;
        EXPECT_TRUE(isSame(look(), before)) << c.what;
    }
}

TEST_F(QorinViewTest, KeepsTheBackgroundOfASceneThatLosesIt)
{
    player.run("Background SetColor 1,0,0");
    player.run("Background Color null");
    EXPECT_THAT(look().getPixel({1, 1}), IsColor(255, 0, 0));
}

// Both eyes see how far beyond white it is.
TEST_F(QorinViewTest, DimsTheBackgroundOfHostsThatCountTo255)
{
    camera.setStereoMode(VisuParamsAttributes::BothEyes);
    const auto lookAt = [&](const Str& color) {
        player.run("Background SetColor " + color);
        player.run("Background Color null");
        return look();
    };
    const Picture24 violet = lookAt("1,0,1");
    EXPECT_TRUE(isSame(lookAt("255,0,255"), violet));
}

// Whoever opens files for a scene may have left it half made.
TEST_F(QorinViewTest, ShowsProgressOverWhatWasThere)
{
    player.screen->size = {200, 150};
    const Picture24 before = look();
    const auto barOver = [](Picture24 picture, float fraction) {
        drawProgressBar(picture, fraction);
        return picture;
    };
    settings.background = {1, 0, 0};
    for (const float fraction : {0.2f, 0.5f}) {
        view.setDownloadProgress(fraction);
        view.paintProgress();
        EXPECT_TRUE(isSame(*player.screen->picture, barOver(before, fraction))) << fraction;
    }
    view.setDownloadProgress(-1);
    settings.background = {0, 0, 1};
    EXPECT_TRUE(isSame(look(), before)) << "when nothing has come";
}

TEST_F(QorinViewTest, HighlightsWhatAToolWorksOn)
{
    settings.highlight = {{1, 0, 0}, 1};
    camera.setCurrentSO(wall.instance);
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 255, 255));
    view.getInput().setActivity(ToolId::InstanceHorizontalMove);
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 0, 0));
    settings.highlightsCurrent = false;
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 255, 255));
    wall.instance->setSelected(true);
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 0, 0));
}

TEST_F(QorinViewTest, FitsAnewWhatNobodyHasSeen)
{
    Screen& screen = *player.screen;
    const auto lookIn = [&](PictureSize size, bool isSeen = true) {
        screen.size = size;
        screen.isSeen = isSeen;
        view.runFrame();
        return camera.getPosition();
    };
    constexpr PictureSize Usual{400, 300}, Flat{800, 20};
    screen.size = Usual;
    view.initViewPoint();
    const Vect3 whole = lookIn(Usual);
    devices.time += 100;
    EXPECT_EQ(lookIn(Flat), whole) << "the user has seen it";

    for (const bool isSeen : {true, false}) {
        view.initViewPoint();
        EXPECT_NE(lookIn(Flat, isSeen), whole);
        devices.time += 100;
        EXPECT_NE(lookIn({400, 100}), whole); // on its way to the next size
        EXPECT_EQ(lookIn(Usual), whole) << isSeen;

        screen.size = Flat;
        view.initViewPoint();
        camera.setPosition({30, 0, 0});
        lookIn(Flat, isSeen);
        EXPECT_EQ(lookIn(Usual), (Vect3{30, 0, 0})) << isSeen;
        screen.size = Flat;
    }
}

TEST_F(QorinViewTest, ShowsAPanoramaWhileTheCameraOnlyTurns)
{
    const ScratchFolder folder;
    const Str path = folder / "panorama.jpg";
    const auto hasPanorama = [&] {
        view.runFrame();
        return view.savePanorama(path);
    };
    // The first frame shows a change at once. The next one has the time.
    const auto getsPanorama = [&] {
        player.nextTick = 1000;
        return !hasPanorama() && player.nextTick == 1 && hasPanorama();
    };
    view.setUsePanoramas(true);
    EXPECT_FALSE(hasPanorama());
    EXPECT_FALSE(hasPanorama());
    view.getInput().setActivity(ToolId::CameraLookAt);
    EXPECT_TRUE(getsPanorama());
    camera.setOrientation({0.1f, 0, 0});
    EXPECT_TRUE(hasPanorama());
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 255, 255));

    // What is said not to matter is not seen, but for snapshots.
    wall.material->setEmissive(0);
    view.stampPanorama();
    EXPECT_TRUE(hasPanorama());
    EXPECT_THAT(lookAtMiddle(), IsColor(255, 255, 255));
    // The wall's edge lies in the pixel before.
    EXPECT_THAT(view.renderPicture({40, 30})->getPixel({21, 15}), IsColor(0, 0, 0));

    const std::pair<const char*, std::function<void()>> changes[] = {
        {"the scene", [&] { wall.material->setEmissive(0.5f); }},
        {"the position",
         [&] {
             camera.setPosition({11, 0, 0});
         }},
        {"the shading", [&] { camera.setShading(Shading::Realistic); }},
        {"lights", [&] { settings.showsLights = true; }},
    };
    for (const auto& [what, change] : changes) {
        change();
        EXPECT_TRUE(getsPanorama()) << what;
    }

    camera.setPerspective(false);
    EXPECT_FALSE(hasPanorama());
    EXPECT_FALSE(hasPanorama());
    camera.setPerspective(true);
    EXPECT_TRUE(getsPanorama());
    // What lies behind the scene turns with the camera, or has a panorama of its own.
    QorBackgroundSettings& background = wall.universe.background;
    for (const auto& [style, hasPlane] : {std::pair{QorBackgroundSettings::Picture, false},
                                          {QorBackgroundSettings::CubeMap, false},
                                          {QorBackgroundSettings::PlainColor, true}}) {
        background.setStyle(style);
        background.setBackPlane(hasPlane);
        EXPECT_FALSE(hasPanorama());
        EXPECT_FALSE(hasPanorama());
    }
    background.setBackPlane(false);
    EXPECT_TRUE(getsPanorama());
    view.setUsePanoramas(false);
    EXPECT_FALSE(hasPanorama());

    player.settings.panoramaFixedSize = true;
    player.settings.panoramaSize = 120;
    view.renderPanorama();
    EXPECT_TRUE(view.savePanorama(path));
    EXPECT_EQ(loadPicture(path)->getSize(), (PictureSize{720, 120}));
    view.dropPanorama();
    EXPECT_FALSE(view.savePanorama(path));
}

// The panorama is only a faster way to the same picture, but for the edges of things.
TEST_F(QorinViewTest, LooksTheSameWhileTheCameraTurns)
{
    player.screen->size = {200, 150};
    player.settings.panoramaFixedSize = true;
    player.settings.panoramaSize = 1000;
    camera.setPosition({3, 0, 0.3f});
    view.getInput().setActivity(ToolId::CameraLookAt);
    QorBackgroundSettings& background = wall.universe.background;
    background.setPicture(&addPicture(wall.universe, {2, 2}, [](int x, int y) {
        return Pixel24{static_cast<std::uint8_t>(200 * x), static_cast<std::uint8_t>(200 * y), 0};
    }));
    background.setBackPlaneDepth(5);
    const auto lookAside = [&](float angle) {
        camera.setOrientation({angle, 0, 0});
        return look();
    };
    const std::pair<const char*, std::function<void(bool)>> cases[] = {
        {"the scene", [](bool) {}},
        {"axes", [&](bool on) { settings.symbols.axes = on; }},
        {"a picture",
         [&](bool on) {
             background.setStyle(on ? QorBackgroundSettings::Picture : QorBackgroundSettings::PlainColor);
         }},
        {"a plane", [&](bool on) { background.setBackPlane(on); }}};
    for (const ShadingEntry& look : allShadings())
        for (const auto& [what, change] : cases) {
            camera.setShading(look.shading);
            change(true);
            view.setUsePanoramas(false);
            const Picture24 expected = lookAside(0.1f);
            view.setUsePanoramas(true);
            for (int frame = 0; frame < 3; ++frame)
                lookAside(0);
            const Picture24 turning = lookAside(0.1f);
            int different = 0;
            for (int pixel = 0; pixel < 200 * 150; ++pixel) {
                const PicturePoint point{pixel % 200, pixel / 200};
                different += std::abs(turning.getPixel(point).red - expected.getPixel(point).red) > 30;
            }
            EXPECT_LT(different, 300) << what << " in look " << look.name;
            change(false);
        }
}

TEST_F(QorinViewTest, FollowsTheKeysOfTheCamera)
{
    const auto positionAt = [&](const char* frame) {
        player.run(Str("Animation CurrentFrame ") + frame);
        view.runFrame();
        return camera.getPosition();
    };
    player.run("Animation Recording 1");
    player.run("Animation CurrentFrame 10");
    player.run("Camera Position 30,0,0");
    EXPECT_EQ(positionAt("5"), (Vect3{20, 0, 0}));
    EXPECT_EQ(positionAt("0"), (Vect3{10, 0, 0}));

    // An animation at rest leaves the camera to the user, and keeps its keys.
    player.run("Animation Recording 0");
    player.run("Camera Position 50,0,0");
    EXPECT_EQ(positionAt("5"), (Vect3{50, 0, 0}));
    player.run("Animation Recording 1");
    EXPECT_EQ(positionAt("10"), (Vect3{30, 0, 0}));
}

} // namespace
} // namespace qorin
