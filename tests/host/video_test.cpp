// A video on a wall, as its host starts and stops it and as people see it.
#include "tests/host/wall.h"
#include "tests/video_files.h"

#include <filesystem>
#include <memory>

namespace {

using qorin::waitFor;

class Video : public HostTest {
protected:
    void SetUp() override
    {
        window->resize(120, 90); // each look at the wall draws the window
        buildWall(*window);
        for (const char* statement :
             {"Camera Position 0.1,0,0", "Picture New", "Picture[0] RepeatVideo 0", "Material[0] Texture 0"})
            window->run(statement);
        window->show();
        expectBareWall();
    }

    std::string path(const char* name) const { return folder_.filePath(name).toStdString(); }

    int brightness() { return window->grab().toImage().pixelColor(5, window->height() - 5).green(); }

    std::string ask(const char* function)
    {
        window->run("Player InquiryOnly 1");
        const std::string answer = window->run(function);
        window->run("Player InquiryOnly 0");
        return answer;
    }

    void expectBareWall()
    {
        window->run("Picture[0] FileName ''");
        ASSERT_TRUE(waitFor([&] { return brightness() == Untextured; }));
    }

    // Each frame is brighter than the one before. Answers how bright the last one is.
    int watchToTheEnd()
    {
        EXPECT_TRUE(waitFor([&] { return brightness() < Untextured; }));
        int last = 0;
        EXPECT_TRUE(waitFor([&] {
            const int now = brightness();
            EXPECT_GE(now, last);
            last = now;
            return ask("Picture[0] StopVideo") == "0";
        }));
        return last;
    }

    static constexpr int Untextured = 255;
    const QTemporaryDir folder_;
    std::unique_ptr<PlayerWindow> window = std::make_unique<PlayerWindow>();
};

TEST_F(Video, PlaysOnAWall)
{
    for (const auto& [name, codec] : {std::pair{"film.mp4", "libx264"}, {"film.mpg", "mpeg1video"}}) {
        SCOPED_TRACE(name);
        expectBareWall();
        qorin::makeVideo(path(name), codec);
        window->run("Picture[0] FileName '" + path(name) + "'");
        EXPECT_EQ(window->run("Picture[0] GetIsVideo"), "1");
        EXPECT_EQ(window->run("Picture[0] PlayVideo"), "0"); // it does already
        const int last = watchToTheEnd();
        EXPECT_NEAR(last, qorin::brightnessOf(9), 5);

        EXPECT_EQ(window->run("Picture[0] PauseVideo"), "0");
        EXPECT_EQ(ask("Picture[0] PlayVideo"), "1");
        EXPECT_EQ(brightness(), last);
        EXPECT_EQ(window->run("Picture[0] RepeatVideo 1"), "0");
        EXPECT_EQ(window->run("Picture[0] PlayVideo"), "1");
        for (int run = 0; run < 2; ++run) {
            EXPECT_TRUE(waitFor([&] { return brightness() < last / 2; }));
            EXPECT_TRUE(waitFor([&] { return brightness() > last / 2; }));
        }
        EXPECT_EQ(window->run("Picture[0] PauseVideo"), "1");
        EXPECT_EQ(window->run("Picture[0] PauseVideo"), "0");
        EXPECT_EQ(window->run("Picture[0] StopVideo"), "1");
        EXPECT_EQ(window->run("Picture[0] StopVideo"), "0");
        window->run("Picture[0] RepeatVideo 0");
    }
}

TEST_F(Video, IsSavedWithItsModel)
{
    qorin::makeVideo(path("film.mp4"), "libx264");
    window->run("Picture[0] FileName '" + path("film.mp4") + "'");
    EXPECT_EQ(window->run("Model Save '" + path("wall.qmo") + "'"), "1");
    QFile::remove(folder_.filePath("film.mp4"));
    expectBareWall();
    EXPECT_EQ(window->run("Model Open '" + path("wall.qmo") + "'"), "OK");
    window->run("Camera Position 0.1,0,0");
    EXPECT_NEAR(watchToTheEnd(), qorin::brightnessOf(9), 5);
    EXPECT_EQ(window->run("Model GetModified"), "0"); // though the picture has become another one
}

TEST_F(Video, IsInTheFirstSnapshot)
{
    qorin::makeVideo(path("film.mp4"), "libx264", 2, 1);
    window->run("Snapshot Dimensions 9,9");
    window->run("Picture[0] FileName '" + path("film.mp4") + "'");
    const std::string pixel = window->run("Snapshot RenderToString").substr(4, 6);
    EXPECT_NEAR(std::stoi(pixel.substr(2, 2), nullptr, 16), qorin::brightnessOf(0), 5) << pixel;
}

TEST_F(Video, LeavesTheWallBareWhenItCannotBePlayed)
{
    QFile file(folder_.filePath("torn.mp4"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("no video");
    file.close();
    window->run("Picture[0] FileName '" + path("torn.mp4") + "'");
    EXPECT_EQ(window->run("Picture[0] PlayVideo"), "0");
    window->run("Color[1] RGB 0.5,1,0.5");
    window->run("Camera Position 0.2,0,0");
    const int before = std::stoi(window->run("Renderer GetFrameCount"));
    EXPECT_TRUE(waitFor([&] { return std::stoi(window->run("Renderer GetFrameCount")) > before; }));
    EXPECT_EQ(brightness(), Untextured);
}

int countVideoThreads()
{
    int count = 0;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(thread.path() / "comm"), name);
        count += name == "qorin video";
    }
    return count;
}

TEST_F(Video, EndsWithItsPlayer)
{
    qorin::makeVideo(path("film.mp4"), "libx264", 2, 1);
    window->run("Picture[0] FileName '" + path("film.mp4") + "'");
    EXPECT_TRUE(waitFor([] { return countVideoThreads() == 1; }));
    window.reset();
    EXPECT_EQ(countVideoThreads(), 0);
}

} // namespace
