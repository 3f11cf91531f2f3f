#include "os/memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

namespace qorin {
namespace {

TEST(Memory, IsLessUnderALimit)
{
    EXPECT_GT(getSpareMemory(), std::size_t{1} << 20);
    rlimit before{};
    ::getrlimit(RLIMIT_AS, &before);
    const rlimit low{1 << 20, before.rlim_max}; // less than the process has
    ::setrlimit(RLIMIT_AS, &low);
    const std::size_t spare = getSpareMemory();
    ::setrlimit(RLIMIT_AS, &before);
    EXPECT_EQ(spare, 0u);
}

} // namespace
} // namespace qorin
