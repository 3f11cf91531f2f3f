#include "files/host_wait.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/manual_devices.h"
#include "tests/trace_recorder.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(HostWaitTest, CountsTheTimeInWhichLittleComes)
{
    ManualDevices devices;
    const TraceRecorder trace;
    const auto secondsWith = [&](std::uint64_t bytesPerSecond) {
        HostWait wait;
        HostWait::Client client(wait);
        std::uint64_t seconds = 0;
        for (; seconds < 1000 && !client.isCancelled(); ++seconds) {
            devices.time += 1000;
            client.receivedSoFar(seconds * bytesPerSecond);
        }
        return seconds;
    };
    EXPECT_EQ(secondsWith(0), 30u);
    EXPECT_EQ(secondsWith(2400), 30u);
    EXPECT_EQ(trace.messages.size(), 2u);
    EXPECT_EQ(secondsWith(100'000), 1000u);
}

TEST(HostWaitTest, IsOneForAllFilesAndPlayers)
{
    const ScratchFolder cache;
    ::setenv("XDG_CACHE_HOME", cache.path().c_str(), 1);
    const Server slow([](const std::string&) { return std::string(1, Server::Silence); });
    const Server quick([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\nmodel"; });
    ManualDevices devices;
    const TraceRecorder trace;
    {
        HostWait opening;
        devices.keys = {key::Escape};
        EXPECT_EQ(opening.fetchInside(slow.address() + "/a.qmo", {}), "");
        devices.keys = {};
        EXPECT_EQ(HostWait().fetchInside(quick.address() + "/a.qmo", {}), "");
    }
    EXPECT_TRUE(trace.messages.empty());

    devices.timePerLook = 1000;
    EXPECT_EQ(HostWait().fetchInside(slow.address() + "/a.qmo", {}), "");
    devices.timePerLook = 0;
    EXPECT_EQ(trace.messages.size(), 1u);
    EXPECT_EQ(HostWait().fetchInside(slow.address() + "/b.qmo", {}), ""); // no time goes by: it is not asked
    EXPECT_NE(HostWait().fetchInside(quick.address() + "/a.qmo", {}), "");
}

} // namespace
} // namespace qorin
