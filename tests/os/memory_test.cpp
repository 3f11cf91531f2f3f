#include "os/memory.h"
#include "tests/os/little_memory.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Memory, IsLessUnderALimit)
{
    constexpr std::size_t Left = std::size_t{1} << 26;
    EXPECT_GT(getSpareMemory(), Left);
    const LittleMemory memory(Left);
    EXPECT_LT(getSpareMemory(), Left);
}

} // namespace
} // namespace qorin
