#include "os/files.h"
#include "os/job_queue.h"
#include "pictures/video_player.h"
#include "tests/os/no_more_threads.h"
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
        const auto make = [&](const char* name, int perSecond) {
            makeVideo(folder / name, "libx264", FrameCount, perSecond);
            return VideoFile::share(readWholeFile(folder / name, 1 << 24).value());
        };
        file = make("film.mp4", 25);
        slowFile = make("slow.mp4", 1);
    }

    // The number of the next frame that comes, and -1 when none does.
    static int waitForFrame(VideoPlayer& player, std::chrono::milliseconds limit = std::chrono::seconds(20))
    {
        for (const auto end = std::chrono::steady_clock::now() + limit;
             std::chrono::steady_clock::now() < end;) {
            if (const auto frame = player.takeFrame())
                return (frame->picture().pixels().row(0)[0] - brightnessOf(0) + 10) / 20;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return -1;
    }

    static bool standsStill(VideoPlayer& player)
    {
        return waitForFrame(player, std::chrono::milliseconds(50)) == -1;
    }

    static inline VideoData file, slowFile;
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

// The frames are so far apart that none is missed.
TEST_F(VideoPlayerTest, StandsStillWhileItIsPausedOrNotShown)
{
    VideoPlayer player(slowFile);
    player.play(DoIt);
    EXPECT_TRUE(standsStill(player));
    player.appear();
    EXPECT_TRUE(player.awaitsFrame());
    EXPECT_EQ(waitForFrame(player), 0);
    EXPECT_FALSE(player.awaitsFrame());
    EXPECT_TRUE(player.pause(DoIt));
    EXPECT_TRUE(standsStill(player));
    EXPECT_TRUE(player.play(DoIt));
    EXPECT_EQ(waitForFrame(player), 1);
    player.setScreen(false);
    EXPECT_TRUE(standsStill(player));
    player.setScreen(true);
    EXPECT_EQ(waitForFrame(player), 2);
    EXPECT_TRUE(player.stop(DoIt));
    EXPECT_TRUE(standsStill(player));
    EXPECT_TRUE(player.play(DoIt));
    EXPECT_EQ(waitForFrame(player), 0);
}

TEST_F(VideoPlayerTest, SharesFramesWithOthersAsLongAsTheyAreAtTheSamePlace)
{
    VideoPlayer one(slowFile), other(slowFile);
    for (VideoPlayer* const player : {&one, &other}) {
        player->appear();
        player->play(DoIt);
    }
    EXPECT_EQ(waitForFrame(one), 0);
    EXPECT_EQ(waitForFrame(other), 0);
    EXPECT_EQ(one.getFrame(), other.getFrame());
    EXPECT_TRUE(other.pause(DoIt));
    EXPECT_EQ(waitForFrame(one), 1);
    EXPECT_EQ(waitForFrame(one), 2);
    EXPECT_TRUE(standsStill(other));
    EXPECT_TRUE(other.play(DoIt));
    EXPECT_EQ(waitForFrame(other), 1);
    EXPECT_TRUE(other.stop(DoIt));
    EXPECT_EQ(waitForFrame(one), 3);
}

TEST_F(VideoPlayerTest, StandsStillWhileOthersHaveTheMemoryForAll)
{
    const struct {
        std::int64_t taken;
        int firstFrame, nextFrame;
    } cases[] = {{VideoMemory::MostToPlay, 0, 1}, {VideoMemory::Most, -1, 0}};
    for (const auto& [taken, firstFrame, nextFrame] : cases) {
        auto ofOthers = VideoMemory::take(taken, VideoMemory::NoLimit);
        VideoPlayer player(slowFile);
        player.appear();
        player.play(DoIt);
        EXPECT_EQ(waitForFrame(player, std::chrono::seconds(2)), firstFrame);
        EXPECT_TRUE(waitForFrame(player, std::chrono::seconds(2)) == -1 && player.lacksMemory());
        ofOthers.reset();
        EXPECT_EQ(waitForFrame(player), nextFrame);
        EXPECT_FALSE(player.lacksMemory());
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

// Who waits for the first frame may look away for a while, and the video runs on without him.
TEST_F(VideoPlayerTest, AwaitsAFrameUntilItIsTaken)
{
    for (bool isEarly = false; !isEarly;) {
        const auto running = VideoPlayback::join(file, {});
        VideoPlayer player(file);
        player.setRepeat(false);
        player.appear();
        player.play(DoIt);
        isEarly = !player.takeFrame(); // where other work goes on, the frame may be there first
        if (!isEarly)
            continue;
        while (!running->hasEnded())
            std::this_thread::yield();
        EXPECT_TRUE(player.awaitsFrame());
        EXPECT_TRUE(player.takeFrame());
        EXPECT_FALSE(player.awaitsFrame());
    }

    // It has a first frame also when there is no memory for the others.
    const auto ofOthers = VideoMemory::take(VideoMemory::MostToPlay, VideoMemory::NoLimit);
    for (int i = 0; i < 100; ++i) {
        VideoPlayer still(slowFile);
        still.appear();
        still.play(DoIt);
        while (!still.takeFrame() && still.awaitsFrame())
            ;
        ASSERT_TRUE(still.getFrame()) << i;
    }
}

// A snapshot waits for the first frame.
TEST_F(VideoPlayerTest, AwaitsNoFrameWhereNoThreadCanStart)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a process that has none from the other tests
    const auto playWithoutThreads = [this] {
        forbidMoreThreads();
        player_.play(DoIt);
        player_.appear();
        const bool awaitsAtFirst = player_.awaitsFrame();
        player_.takeFrame();
        std::exit(awaitsAtFirst && !player_.awaitsFrame() ? 7 : 1);
    };
    EXPECT_EXIT(playWithoutThreads(), testing::ExitedWithCode(7), "");
}

} // namespace
} // namespace qorin
