#include "pictures/video_threads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace qorin {
namespace {

// Always late, so that each step is due when the one before ends.
class LateWork final : public SteppedWork {
public:
    static constexpr int Last = 1000;

    std::optional<Time> step() noexcept override
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return ++steps < Last ? std::optional(Time()) : std::nullopt;
    }

    std::atomic<int> steps = 0;
};

TEST(VideoThreads, GiveWhatLeavesNoFurtherStep)
{
    const auto work = std::make_shared<LateWork>();
    const auto threads = VideoThreads::get();
    threads->add(work);
    while (work->steps == 0)
        std::this_thread::yield();
    threads->remove(*work);
    while (work.use_count() > 1) // by the thread that ends the last one
        std::this_thread::yield();
    EXPECT_LT(work->steps, LateWork::Last);
}

} // namespace
} // namespace qorin
