// When a view needs a frame, with a clock that a test moves by hand.
#include "render/render_options.h"
#include "scene/multiverse.h"
#include "tests/os/resident_memory.h"
#include "tests/platform/manual_devices.h"
#include "tests/render/wall.h"
#include "tests/trace_recorder.h"
#include "tests/view/screen.h"
#include "view/frames.h"
#include "workspace/visu_params_x.h"

#include <gtest/gtest.h>

#include <functional>

namespace qorin {
namespace {

class FramesTest : public testing::Test {
protected:
    FramesTest()
    {
        camera.setObject(wall.scene);
        camera.setPosition({5, 0, 0});
    }

    std::optional<int> update()
    {
        finishUniverseLoad(wall.universe);
        return wait =
                   frames.update(screen, {wall.universe, camera, options, settings, nullptr, panorama.get()});
    }

    // How many frames there are in the next half second, with ticks every 10 ms.
    int framesAfter(const std::function<void()>& change)
    {
        change();
        const int before = frames.getCount();
        for (int tick = 0; tick < 50; ++tick) {
            const int count = frames.getCount();
            update();
            if (frames.getCount() != count)
                lastFrame = 10 * tick;
            devices.time += 10;
        }
        return frames.getCount() - before;
    }

    // The last of so many objects, each of which holds the one before it twice.
    QorObject& holdTwiceAndTwice(int times)
    {
        QorObject* held = wall.object;
        for (int i = 0; i < times; ++i) {
            QorObject& holder = wall.universe.objects.add("Holder");
            for (const float side : {-1e-3f, 1e-3f})
                holder.createSO(held)->setPosition({0, side, 0});
            held = &holder;
        }
        return *held;
    }

    ManualDevices devices;
    Wall wall;
    VisuParamsX camera;
    RenderOptions options;
    ViewSettings settings;
    std::unique_ptr<TruePicture> panorama;
    Screen screen;
    Frames frames;
    std::optional<int> wait;
    int lastFrame = 0;
};

TEST_F(FramesTest, ComeForAChangeAndOnceMoreAtRest)
{
    using Mode = AntialiasingMode;
    const auto inside = std::make_shared<QorUniverse>();
    inside->pictures.add("Late");
    wall.universe.multiverse.add(inside, "inside.qmo", 0);
    const struct {
        const char* what;
        std::function<void()> change;
        int frames;
    } changes[] = {
        {"a new view", [] {}, 2},
        {"nothing", [] {}, 0},
        {"the same again",
         [&] {
             camera.setPosition({5, 0, 0});
         },
         0},
        {"the camera",
         [&] {
             camera.setPosition({6, 0, 0});
         },
         2},
        {"the scene",
         [&] {
             wall.instance->setPosition({1, 0, 0});
         },
         2},
        {"a picture of a model inside", [&] { inside->pictures.getFirst()->setPicture(nullptr); }, 2},
        {"the options", [&] { options.setGamma(2); }, 2},
        {"the settings", [&] { settings.highlight.amount = 1; }, 2},
        {"the current instance", [&] { camera.setCurrentSO(wall.instance); }, 2},
        {"the shading", [&] { camera.setShading(Shading::Flat); }, 2},
        {"the size",
         [&] {
             screen.size = {50, 30};
         },
         2},
        {"a download", [&] { frames.setDownloadProgress(0.5f); }, 2},
        {"no refinement", [&] { frames.setAntialiasing(Mode::Off); }, 1},
        {"a change without refinement",
         [&] {
             camera.setPosition({7, 0, 0});
         },
         1},
        {"high quality", [&] { frames.setHighQuality(true); }, 1},
        {"no high quality", [&] { frames.setHighQuality(false); }, 1},
        {"refinement", [&] { frames.setAntialiasing(Mode::On); }, 1},
        {"a change with refinement",
         [&] {
             camera.setPosition({8, 0, 0});
         },
         1},
        {"no object", [&] { camera.setObject(nullptr); }, 1},
    };
    for (const auto& c : changes) {
        EXPECT_EQ(framesAfter(c.change), c.frames) << c.what;
        if (c.frames == 2) {
            EXPECT_EQ(lastFrame, 100) << c.what;
        }
        EXPECT_FALSE(wait) << c.what;
        EXPECT_EQ(screen.picture->getSize(), screen.size);
    }
}

TEST_F(FramesTest, AreRefinedWhenAllHasStoodStill)
{
    EXPECT_EQ(update(), 100);
    devices.time = 70;
    EXPECT_EQ(update(), 30);
    camera.setPosition({6, 0, 0});
    EXPECT_EQ(update(), 100);
    devices.time = 169;
    EXPECT_EQ(update(), 1);
    EXPECT_EQ(frames.getCount(), 2);
    devices.time = 170;
    EXPECT_EQ(update(), std::nullopt);
    EXPECT_EQ(frames.getCount(), 3);
}

// It is black, and the wall is white.
TEST_F(FramesTest, ShowAPanoramaOnlyWhileTheCameraTurns)
{
    const auto showsWall = [&] { return screen.picture->getPixel({20, 15}).green == 255; };
    for (const AntialiasingMode mode :
         {AntialiasingMode::Off, AntialiasingMode::Auto, AntialiasingMode::On}) {
        frames.setAntialiasing(mode);
        panorama.reset();
        framesAfter([&] { camera.setOrientation({}); });
        EXPECT_EQ(framesAfter([&] { panorama = std::make_unique<TruePicture>(PictureSize{60, 10}); }), 0);
        camera.setOrientation({0.01f, 0, 0});
        update();
        EXPECT_FALSE(showsWall());
        EXPECT_EQ(wait, 100);
        EXPECT_EQ(framesAfter([] {}), 1);
        EXPECT_EQ(lastFrame, 100);
        EXPECT_TRUE(showsWall());
        EXPECT_FALSE(wait);
    }
}

TEST_F(FramesTest, AreCompletedByTheNextOnes)
{
    const auto greens = [&] {
        std::vector<int> all;
        for (int pixel = 0; pixel < 640 * 480; ++pixel)
            all.push_back(screen.picture->getPixel({pixel % 640, pixel / 640}).green);
        return all;
    };
    std::vector<int> quick;
    bool wasQuickOneWhole = false;
    const auto finish = [&] {
        int count = 0;
        for (update(); wait; update(), ++count) {
            devices.time += *wait;
            wasQuickOneWhole = wasQuickOneWhole || greens() == quick;
        }
        return count;
    };
    screen.size = {640, 480};
    wall.material->setEmissive(0.5f); // the background is white
    camera.setOrientation({0, 0, 0.1f});
    update();
    quick = greens();
    finish();
    const std::vector<int> expected = greens();
    ASSERT_NE(quick, expected);

    camera.setPosition({5, 50, 0}); // sees nothing
    finish();
    ASSERT_NE(greens(), expected);
    camera.setPosition({5, 0, 0});
    devices.timePerLook = 20;
    wasQuickOneWhole = false;
    EXPECT_GT(finish(), 4);
    EXPECT_TRUE(wasQuickOneWhole) << "what is missing comes before what is there gets better";
    EXPECT_EQ(greens(), expected);
}

TEST_F(FramesTest, KeepNoMemoryAtRest)
{
    update();
    const long before = countMegabytes();
    camera.setObject(&holdTwiceAndTwice(20));
    update();
    const long most = countMegabytes();
    EXPECT_GT(most, before + 100);
    while (wait) {
        devices.time += *wait;
        update();
    }
    // Sanitizers keep some of what is released, to see who still uses it.
    EXPECT_LT(countMegabytes(), before + (most - before) / 2);
}

TEST_F(FramesTest, EndWhereTheSceneHasNoEnd)
{
    camera.setObject(&holdTwiceAndTwice(40));
    devices.timePerLook = 50;
    for (const Shading shading : {Shading::Wireframe, Shading::Textured, Shading::Realistic}) {
        camera.setShading(shading);
        const TraceRecorder trace;
        for (wait = 0; wait;)
            update();
        EXPECT_EQ(trace.messages.size(), shading == Shading::Wireframe ? 1 : 0);
    }
}

} // namespace
} // namespace qorin
