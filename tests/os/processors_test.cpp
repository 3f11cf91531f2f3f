#include "os/files.h"
#include "os/processors.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <limits>

namespace qorin {
namespace {

TEST(Processors, AreThoseThatTheProcessMayUse)
{
    cpu_set_t before, one;
    ASSERT_EQ(sched_getaffinity(0, sizeof before, &before), 0);
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    ASSERT_EQ(sched_setaffinity(0, sizeof one, &one), 0);
    EXPECT_EQ(countProcessors(), 1);
    sched_setaffinity(0, sizeof before, &before);
}

TEST(Processors, AreLimitedByTheQuotasOfAllGroupsAround)
{
    constexpr int NoLimit = std::numeric_limits<int>::max();
    const struct {
        const char *groups, *file, *content;
        int count;
    } cases[] = {
        {"0::/shop/player\n", "shop/player/cpu.max", "250000 100000\n", 2},
        {"0::/shop/player\n", "shop/cpu.max", "300000 100000\n", 3},
        {"0::/shop/player\n", "cpu.max", "50000 100000\n", 1}, // as a container sees its own
        {"0::/shop/player\n", "shop/player/cpu.max", "max 100000\n", NoLimit},
        {"0::/shop/player\n", "other/cpu.max", "100000 100000\n", NoLimit},
        {"5:memory:/\n4:cpu,cpuacct:/shop\n0::/\n", "cpu/shop/cpu.cfs_quota_us", "400000\n", 4},
        {"4:cpu,cpuacct:/shop\n", "cpu/cpu.cfs_quota_us", "-1\n", NoLimit},
        {"3:cpuset:/shop\n", "cpu/cpu.cfs_quota_us", "400000\n", NoLimit},
    };
    for (const auto& c : cases) {
        const ScratchFolder folder;
        const std::filesystem::path file = std::filesystem::path(folder.path()) / c.file;
        std::filesystem::create_directories(file.parent_path());
        ASSERT_TRUE(writeWholeFile(folder / "groups", c.groups));
        ASSERT_TRUE(writeWholeFile(file.string(), c.content));
        ASSERT_TRUE(writeWholeFile((file.parent_path() / "cpu.cfs_period_us").string(), "100000\n"));
        EXPECT_EQ(countProcessorsInQuota(folder / "groups", folder.path()), c.count) << c.groups << c.file;
    }
}

} // namespace
} // namespace qorin
