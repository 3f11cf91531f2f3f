#include "platform/one_shot_timer.h"
#include "tests/platform/events.h"
#include "tests/trace_recorder.h"

#include <optional>
#include <stdexcept>
#include <string>

namespace qorin {
namespace {

class OneShotTimerTest : public DesktopTest {
protected:
    // Lets every shot pass that is due by now or within the next milliseconds.
    static void passShots()
    {
        bool passed = false;
        OneShotTimer last([&] { passed = true; });
        last.start(20);
        ASSERT_TRUE(waitFor([&] { return passed; }));
    }
};

TEST_F(OneShotTimerTest, FiresOnceForTheLastStart)
{
    int shots = 0;
    OneShotTimer timer([&] { ++shots; });
    timer.start(3'600'000);
    timer.start(0);
    timer.start(-5);
    ASSERT_TRUE(waitFor([&] { return shots > 0; }));
    passShots();
    EXPECT_EQ(shots, 1);
}

// Whoever asks all the time would otherwise put it off for ever.
TEST_F(OneShotTimerTest, KeepsTheEarlierOfTwoShots)
{
    int shots = 0;
    OneShotTimer timer([&] { ++shots; });
    timer.startWithin(1);
    timer.startWithin(3'600'000);
    ASSERT_TRUE(waitFor([&] { return shots == 1; }));
    timer.startWithin(3'600'000);
    timer.startWithin(1);
    EXPECT_TRUE(waitFor([&] { return shots == 2; }));
}

TEST_F(OneShotTimerTest, IsSilentAfterStopAndAfterItsEnd)
{
    int shots = 0;
    OneShotTimer stopped([&] { ++shots; });
    stopped.start(1);
    stopped.stop();
    std::optional<OneShotTimer> destroyed([&] { ++shots; });
    destroyed->start(1);
    destroyed.reset();
    passShots();
    EXPECT_EQ(shots, 0);
}

TEST_F(OneShotTimerTest, MayBeRestartedAndDestroyedByItsOwnAction)
{
    int shots = 0;
    std::optional<OneShotTimer> timer;
    const std::string kept = "a text that is too long to be kept inside the closure itself";
    std::string seen;
    timer.emplace([&shots, &timer, &seen, kept] {
        if (++shots < 3)
            return timer->start(1);
        timer.reset();
        seen = kept;
    });
    timer->start(1);
    ASSERT_TRUE(waitFor([&] { return !timer; }));
    EXPECT_EQ(shots, 3);
    EXPECT_EQ(seen, kept);
}

TEST_F(OneShotTimerTest, TellsTheTraceWhatItsActionThrows)
{
    const TraceRecorder trace;
    OneShotTimer timer([] { throw std::runtime_error("no such model"); });
    timer.start(1);
    EXPECT_TRUE(waitFor([&] { return !trace.messages.empty(); }));
    EXPECT_EQ(trace.messages, std::vector<Str>{"A timer has failed: no such model"});
}

} // namespace
} // namespace qorin
