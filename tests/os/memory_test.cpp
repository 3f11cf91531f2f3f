#include "os/memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

namespace qorin {
namespace {

TEST(Memory, IsLessUnderALimit)
{
    constexpr std::size_t Left = std::size_t{1} << 26;
    EXPECT_GT(getSpareMemory(), Left);
    std::size_t pages = 0; // that the process has
    std::ifstream("/proc/self/statm") >> pages;
    rlimit before{};
    ::getrlimit(RLIMIT_AS, &before);
    const rlimit low{pages * static_cast<std::size_t>(::getpagesize()) + Left, before.rlim_max};
    ::setrlimit(RLIMIT_AS, &low);
    const std::size_t spare = getSpareMemory();
    ::setrlimit(RLIMIT_AS, &before);
    EXPECT_LT(spare, Left);
}

} // namespace
} // namespace qorin
