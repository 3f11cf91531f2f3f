// What people see: when the player makes a picture, and that it shows the scene.
#include "tests/host/wall.h"
#include "tests/os/local_server.h"

#include <memory>

namespace {

using qorin::waitFor;

// The wall glows red and fills the window, whatever its size.
class Frames : public HostTest {
protected:
    void SetUp() override
    {
        build(*window);
        window->show();
        ASSERT_TRUE(comesToRest(*window));
    }

    static void build(PlayerWindow& player)
    {
        buildWall(player);
        player.run("Color[1] RGB 1,0,0");
        player.run("Camera Position 0.1,0,0");
    }

    static int frames(PlayerWindow& player) { return std::stoi(player.run("Renderer GetFrameCount")); }

    // No frame comes for longer than it takes until one is refined.
    static bool comesToRest(PlayerWindow& player)
    {
        int last = 0;
        QDeadlineTimer rest(300);
        return waitFor([&] {
            if (const int now = frames(player); now != last || now == 0) {
                last = now;
                rest.setRemainingTime(300);
            }
            return rest.hasExpired();
        });
    }

    static QColor color(PlayerWindow& player, QPoint point)
    {
        return player.grab().toImage().pixelColor(point);
    }

    std::unique_ptr<PlayerWindow> window = std::make_unique<PlayerWindow>();
};

TEST_F(Frames, ComeForAChangeAndOnceMoreAtRest)
{
    EXPECT_EQ(color(*window, {5, 5}), QColor(255, 0, 0));
    const int before = frames(*window);
    window->run("Color[1] RGB 0,1,0");
    EXPECT_TRUE(comesToRest(*window));
    EXPECT_EQ(frames(*window), before + 2);
    EXPECT_EQ(color(*window, {5, 5}), QColor(0, 255, 0));
}

TEST_F(Frames, FollowTheSizeOfTheWindow)
{
    window->resize(700, 500);
    EXPECT_TRUE(waitFor([&] { return color(*window, {699, 499}) == QColor(255, 0, 0); }));
    window->resize(20, 10);
    EXPECT_TRUE(comesToRest(*window));
    EXPECT_EQ(color(*window, {19, 9}), QColor(255, 0, 0));
}

TEST_F(Frames, OfOnePlayerAreNoneOfAnother)
{
    PlayerWindow other;
    build(other);
    other.run("Color[1] RGB 0,0,1");
    other.show();
    ASSERT_TRUE(comesToRest(other));
    const int before = frames(*window);
    other.run("Camera Position 0.3,0,0");
    ASSERT_TRUE(comesToRest(other));
    EXPECT_EQ(frames(*window), before);
    EXPECT_EQ(color(other, {5, 5}), QColor(0, 0, 255));

    // What one shows of the other's scene changes with it.
    other.run("Player Name 'Other'");
    window->run("Instance[0] Material Other:0");
    EXPECT_TRUE(waitFor([&] { return color(*window, {5, 5}) == QColor(0, 0, 255); }));
    other.run("Color[1] RGB 0,1,0");
    EXPECT_TRUE(waitFor([&] { return color(*window, {5, 5}) == QColor(0, 255, 0); }));
}

// Half of the model has come.
TEST_F(Frames, ShowHowFarADownloadIs)
{
    qorin::Server server([](const std::string&) {
        return "HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n" + std::string(500, 'x') + '\0';
    });
    window->resize(400, 200);
    window->run("Model OpenAsync '" + server.address() + "/shop.qmo'");
    const QPoint done(190, 15), toCome(210, 15), below(190, 25);
    EXPECT_TRUE(waitFor([&] { return color(*window, done) != QColor(255, 0, 0); }));
    EXPECT_EQ(color(*window, done).green(), 96);
    EXPECT_EQ(color(*window, toCome).green(), 32);
    EXPECT_EQ(color(*window, below), QColor(255, 0, 0));
    window.reset(); // ends the download, which the server waits for
}

TEST_F(Frames, WaitUntilTheHostWantsThemAgain)
{
    const QPoint middle = window->rect().center();
    window->run("Color[1] RGB 0,1,0");
    const std::string green = window->run("Model SaveToString");
    window->run("Color[1] RGB 1,0,0");
    ASSERT_TRUE(comesToRest(*window));
    window->run("Player RefreshDisplay 0");
    window->run("Model OpenFromString " + green);
    const auto isOpened = [&] { return window->events.back() == "ModelOpened"; };
    ASSERT_TRUE(
        waitFor([&, last = window->refreshes] { return isOpened() && window->refreshes > last + 2; }));
    EXPECT_EQ(color(*window, middle), QColor(255, 0, 0));
    window->run("Player RefreshDisplay 1");
    EXPECT_TRUE(waitFor([&] { return color(*window, middle) == QColor(0, 255, 0); }));
}

TEST_F(Frames, EndWithAPlayerThatGoesInsideAnEvent)
{
    window->run("Color[1] RGB 0,1,0"); // its frame is still to be made
    window->onEvent = [&](const std::string&) { DestroyQorinPlayer(window->player); };
    EXPECT_TRUE(waitFor([&] { return window->findChildren<QWidget*>().isEmpty(); }));
    EXPECT_NE(color(*window, {5, 5}), QColor(255, 0, 0));
}

} // namespace
