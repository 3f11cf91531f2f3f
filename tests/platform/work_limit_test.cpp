#include "platform/work_limit.h"
#include "tests/platform/manual_devices.h"

#include <gtest/gtest.h>

#include <thread>

namespace qorin {
namespace {

TEST(WorkLimitTest, EndsWithTheTimeOrTheMemory)
{
    ManualDevices devices;
    const WorkLimit time(400), memory(WorkLimit::AnyTime, 100);
    EXPECT_FALSE(time.isOver());
    devices.time = 400;
    EXPECT_TRUE(time.isOver());
    EXPECT_TRUE(time.hasStopped());

    EXPECT_TRUE(memory.take(100));
    memory.giveBack(1);
    EXPECT_TRUE(memory.take(1));
    EXPECT_FALSE(memory.isOver());
    EXPECT_FALSE(memory.take(1));
    EXPECT_TRUE(memory.isOver());
}

// The thread that hears the keys may have nothing left to do but to wait for the others.
TEST(WorkLimitTest, EndsWithEscapeWhoeverAsks)
{
    ManualDevices devices;
    const WorkLimit limit(WorkLimit::AnyTime);
    devices.time = 1000;
    devices.keys = {key::Escape};
    std::thread([&] { EXPECT_TRUE(limit.isOver()); }).join();
    EXPECT_TRUE(limit.isCancelled());
}

} // namespace
} // namespace qorin
