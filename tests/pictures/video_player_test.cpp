#include "os/files.h"
#include "os/job_queue.h"
#include "pictures/video_player.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/video_files.h"

#include <deque>
#include <filesystem>
#include <thread>

namespace qorin {
namespace {

constexpr auto DoIt = VideoPlayer::DoIt, OnlyAsk = VideoPlayer::OnlyAsk;
constexpr int FrameCount = 10;

class VideoPlayerTest : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        const ScratchFolder folder;
        makeVideo(folder / "film.mp4", "libx264", FrameCount);
        file = std::make_shared<const Str>(readWholeFile(folder / "film.mp4", 1 << 24).value());
    }

    // The number of the next frame that comes, and -1 when none does.
    static int waitForFrame(VideoPlayer& player, std::chrono::milliseconds limit = std::chrono::seconds(20))
    {
        for (const auto end = std::chrono::steady_clock::now() + limit;
             std::chrono::steady_clock::now() < end;) {
            if (const auto frame = player.takeFrame())
                return (frame->picture().pixels().row(0)[0] - brightnessOf(0) + 10) / 20;
            player.restartIfEnded();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return -1;
    }

    static bool standsStill(VideoPlayer& player)
    {
        player.takeFrame(); // one may have been on its way
        return waitForFrame(player, std::chrono::milliseconds(120)) == -1;
    }

    static inline VideoData file;
    VideoPlayer player_{file};
};

TEST_F(VideoPlayerTest, AnswersWhetherThereWasSomethingToDo)
{
    using Control = bool (VideoPlayer::*)(VideoPlayer::Mode);
    const Control play = &VideoPlayer::play, pause = &VideoPlayer::pause, stop = &VideoPlayer::stop;
    player_.appear();
    const struct {
        Control control;
        VideoPlayer::Mode mode;
        bool answer;
    } calls[] = {
        {pause, DoIt, false},  {stop, DoIt, false},   {pause, OnlyAsk, false}, {stop, OnlyAsk, false},
        {play, OnlyAsk, true}, {pause, DoIt, false}, // it was only a question
        {play, DoIt, true},    {play, DoIt, false},   {play, OnlyAsk, false},  {pause, OnlyAsk, true},
        {stop, OnlyAsk, true}, {pause, DoIt, true},   {pause, DoIt, false},    {pause, OnlyAsk, false},
        {play, OnlyAsk, true}, {stop, OnlyAsk, true}, {play, DoIt, true},      {pause, DoIt, true},
        {stop, DoIt, true},    {stop, DoIt, false},   {pause, DoIt, false},    {play, DoIt, true},
        {stop, DoIt, true},
    };
    int number = 0;
    for (const auto& [control, mode, answer] : calls)
        EXPECT_EQ((player_.*control)(mode), answer) << "call " << number++;
}

TEST_F(VideoPlayerTest, ShowsFramesInTheirOrderAndKeepsTheLast)
{
    player_.setRepeat(false);
    player_.appear();
    for (int run = 0; run < 2; ++run) {
        EXPECT_TRUE(player_.play(DoIt));
        int last = -1;
        while (last < FrameCount - 1) {
            const int next = waitForFrame(player_);
            ASSERT_GT(next, last);
            last = next;
        }
        while (player_.stop(OnlyAsk)) {
            EXPECT_FALSE(player_.takeFrame());
            player_.restartIfEnded();
            std::this_thread::yield();
        }
        EXPECT_TRUE(player_.getFrame());
    }
}

TEST_F(VideoPlayerTest, BeginsAgainWhenItRepeats)
{
    player_.appear();
    player_.play(DoIt);
    for (int last = -1, repeats = 0; repeats < 2;) {
        const int next = waitForFrame(player_);
        ASSERT_GE(next, 0);
        repeats += next < last;
        last = next;
    }
    EXPECT_FALSE(player_.play(DoIt));
}

TEST_F(VideoPlayerTest, StandsStillWhilePausedOrUnseen)
{
    player_.setRepeat(false);
    player_.play(DoIt);
    EXPECT_TRUE(standsStill(player_));
    player_.appear();
    int last = waitForFrame(player_);
    const std::function<void(bool)> breaks[] = {
        [&](bool begins) { EXPECT_TRUE(begins ? player_.pause(DoIt) : player_.play(DoIt)); },
        [&](bool begins) { player_.setScreen(!begins); },
    };
    for (const auto& pause : breaks) {
        pause(true);
        if (const auto frame = player_.takeFrame())
            last = -1;
        EXPECT_TRUE(standsStill(player_));
        pause(false);
        const int next = waitForFrame(player_);
        EXPECT_GT(next, last);
        last = next;
    }
}

std::ptrdiff_t countThreads()
{
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

TEST_F(VideoPlayerTest, ManyShareAFewThreadsWhichEndWithThem)
{
    JobQueue::forEach(100, [](int, int) {}); // whose threads stay
    const auto before = countThreads();
    {
        std::deque<VideoPlayer> players;
        for (int i = 0; i < 100; ++i) {
            players.emplace_back(file).play(DoIt);
            EXPECT_FALSE(players.back().takeFrame());
        }
        EXPECT_EQ(countThreads(), before);
        for (VideoPlayer& player : players)
            player.appear();
        for (VideoPlayer& player : players)
            EXPECT_GE(waitForFrame(player), 0);
        EXPECT_LE(countThreads(), before + JobQueue::workerCount());
    }
    EXPECT_EQ(countThreads(), before);
}

} // namespace
} // namespace qorin
