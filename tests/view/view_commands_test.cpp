// What a view does by itself while time goes by.
#include "core/angles.h"
#include "scene/qor_animation.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/tools/tool_test.h"
#include "view/anim_generation.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

class ViewCommandsTest : public ToolTest {
protected:
    void run(std::string_view command)
    {
        EXPECT_TRUE(player.view.runCommandByName(command, IQorinView::Run)) << command;
    }
    void releaseKey(int key)
    {
        tell([&](PaneListener& view) { view.keyReleased(key); });
    }
    // Answers whether the view wants to go on.
    bool wait(double milliseconds)
    {
        devices.time += milliseconds;
        player.ticksAsked = 0;
        player.view.runFrame();
        return player.ticksAsked > 0;
    }
    void expectX(float expected) { EXPECT_NEAR(camera.getPosition().x, expected, 1e-4f); }
};

TEST_F(ViewCommandsTest, FlyWithTheKeysOfFlybyMode)
{
    // The box is 2 wide along each axis.
    const float second = 0.005f * std::sqrt(12.0f);
    player.view.setAntialiasing(AntialiasingMode::Off);
    pressKey(key::Up);
    EXPECT_FALSE(wait(1e5));
    expectX(10);

    run("FlybyOnCmd");
    EXPECT_FALSE(wait(1e5));
    pressKey(key::Up);
    EXPECT_TRUE(wait(1e5));
    expectX(10 - 100 * second);
    releaseKey(key::Up);
    wait(4);
    expectX(10 - 100 * second);
    devices.keys = {key::Space};
    wait(1e5 - 4);
    expectX(10 - 110 * second);
    devices.keys = {};
    pressKey(key::Down);
    pressKey(key::Add);
    wait(1e5);
    expectX(10);

    run("FlybyOffCmd");
    EXPECT_FALSE(wait(1e5));
    expectX(10);
}

TEST_F(ViewCommandsTest, TurnWhileAKeyIsHeldAndNeverOver)
{
    run("FlybyOnCmd");
    pressKey(key::Left);
    wait(1000);
    EXPECT_FLOAT_EQ(camera.getOrientation().x, 0.4f);
    releaseKey(key::Left);
    wait(1000);
    EXPECT_FLOAT_EQ(camera.getOrientation().x, 0.4f);

    for (const auto& [key, end] : {std::pair(key::Delete, Pi / 2), std::pair(key::PageDown, 3 * Pi / 2)}) {
        pressKey(key);
        for (int second = 0; second < 10; ++second)
            wait(1000);
        EXPECT_FLOAT_EQ(camera.getOrientation().y, end);
    }
    pressKey(key::End);
    EXPECT_EQ(camera.getOrientation().y, 0);
}

class PlaybackTest : public ViewCommandsTest {
protected:
    // The instance and the camera move by 6 in two seconds.
    PlaybackTest()
    {
        player.run("Animation Recording 1");
        player.run("Animation CurrentFrame 60");
        player.run("Instance[0] Position 0,6,0");
        player.run("Camera Position 16,0,0");
        player.run("Animation Recording 0");
        camera.setPosition({10, 0, 0});
        player.heard.clear();
        universe.setModified(false);
    }

    float place() const { return instance.getPosition().y; }
};

TEST_F(PlaybackTest, KeepsItsTimeAndPutsTheSceneBack)
{
    EXPECT_EQ(player.run("Animation Stop"), "0");
    EXPECT_EQ(player.run("Animation Play"), "1");
    EXPECT_EQ(player.run("Animation Play"), "0");
    EXPECT_TRUE(wait(1000));
    EXPECT_FLOAT_EQ(place(), 3);
    expectX(13);
    EXPECT_EQ(player.run("Animation GetPlaying"), "1");
    EXPECT_TRUE(player.heard.empty());

    wait(1001);
    EXPECT_EQ(player.heard, std::vector<Str>{"AnimationFinished"});
    EXPECT_EQ(player.run("Animation GetPlaying"), "0");
    EXPECT_EQ(place(), 0);
    expectX(16);

    player.run("Animation Play");
    wait(1000);
    EXPECT_EQ(player.run("Animation Stop"), "1");
    EXPECT_EQ(place(), 0);
    EXPECT_EQ(player.heard.size(), 1);
    EXPECT_FALSE(universe.isModified());
}

TEST_F(PlaybackTest, LeavesOutNoFrameWithAFixedTimeStep)
{
    player.run("Animation FixedTimeStep 1");
    player.run("Animation FirstFrame 58");
    player.run("Animation Play");
    std::vector<float> places;
    while (player.run("Animation GetPlaying") == "1" && places.size() < 10) {
        wait(5000);
        places.push_back(place());
    }
    ASSERT_EQ(places.size(), 4);
    EXPECT_LT(places[0], places[1]);
    EXPECT_LT(places[1], places[2]);
    EXPECT_EQ(places[2], 6);
    EXPECT_EQ(places[3], 0);
}

class FilmTest : public PlaybackTest {
protected:
    // Answers where the instance was in each picture.
    std::vector<float> write(const Str& place)
    {
        std::vector<float> places;
        player.view.setRunningCommand(
            std::make_unique<AnimGeneration>(player.view, place, PictureSize{8, 6}));
        while (player.view.getRunningCommand()) {
            player.view.runFrame();
            places.push_back(this->place());
        }
        return places;
    }
    std::size_t countPictures(const char* last) const
    {
        EXPECT_TRUE(std::filesystem::exists(folder / last)) << last;
        return static_cast<std::size_t>(
            std::distance(std::filesystem::directory_iterator(folder.path()), {}));
    }

    const ScratchFolder folder;
};

TEST_F(FilmTest, BeginsWhenNoImageIsOnItsWay)
{
    ::setenv("XDG_CACHE_HOME", (folder / "cache").c_str(), 1);
    const Server server([](const Str&) { return Str(1, Server::Silence); });
    player.run("Picture New");
    player.run("Picture[0] FileName '" + server.address() + "/sky.png'");
    player.view.setRunningCommand(
        std::make_unique<AnimGeneration>(player.view, folder.path(), PictureSize{8, 6}));
    player.view.runFrame();
    EXPECT_FALSE(std::filesystem::exists(folder / "pic0001.jpg"));
    player.run("Picture[0] FileName ''");
    player.view.runFrame();
    EXPECT_TRUE(std::filesystem::exists(folder / "pic0001.jpg"));
}

TEST_F(FilmTest, HasFourPicturesForFiveFrames)
{
    player.run("Animation LastFrame 10");
    const std::vector<float> places = write(folder.path());
    ASSERT_EQ(places.size(), 13);
    EXPECT_FLOAT_EQ(places[1], 0.08f);
    EXPECT_FLOAT_EQ(places[11], 0.88f);
    EXPECT_EQ(places[12], 0) << "the scene is as before";
    EXPECT_EQ(countPictures("pic0013.jpg"), 13);
}

TEST_F(FilmTest, HasAPictureForEachEye)
{
    player.run("Animation LastFrame 2");
    camera.setStereoMode(VisuParamsX::BothEyes);
    write(folder.path());
    EXPECT_EQ(countPictures("right0003.jpg"), 6);
    EXPECT_EQ(camera.getStereoMode(), VisuParamsX::BothEyes);
}

TEST_F(FilmTest, EndsWithAReportWhereNothingCanBeWritten)
{
    EXPECT_EQ(write(folder / "missing").size(), 1);
    EXPECT_THAT(player.getLog(), testing::ElementsAre(testing::HasSubstr("pic0001.jpg")));
}

} // namespace
} // namespace qorin
