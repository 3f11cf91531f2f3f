#include "core/aligned.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <limits>

namespace qorin {
namespace {

bool isAligned(const void* block, std::size_t alignment)
{
    return block && reinterpret_cast<std::uintptr_t>(block) % alignment == 0;
}

TEST(Aligned, BlocksBeginWhereTheyShould)
{
    for (const std::size_t alignment : {1, 16, 32, 128, 2048}) {
        void* block = alignedAlloc(100, alignment);
        EXPECT_TRUE(isAligned(block, alignment)) << alignment;
        std::memset(block, 1, 100);
        alignedFree(block);
    }
    alignedFree(nullptr);
}

TEST(Aligned, RefusesWhatCannotBe)
{
    EXPECT_EQ(alignedAlloc(100, 48), nullptr);
    EXPECT_EQ(alignedAlloc(100, 0), nullptr);
    EXPECT_EQ(alignedAlloc(static_cast<std::size_t>(-1), 32), nullptr);
}

TEST(Aligned, VectorsStayAlignedAsTheyGrow)
{
    AlignedVector<char> bytes;
    AlignedVector<double, 128> numbers;
    for (int i = 0; i < 1000; ++i) {
        bytes.push_back('x');
        numbers.push_back(i);
        ASSERT_TRUE(isAligned(bytes.data(), 32));
        ASSERT_TRUE(isAligned(numbers.data(), 128));
    }
}

TEST(FastAlloc, GivesSmallBlocksOnly)
{
    for (const std::size_t size : {0, 1, 65, 2048}) {
        void* block = FastAlloc::Allocate(size);
        EXPECT_TRUE(isAligned(block, 64)) << size;
        FastAlloc::Free(block);
    }
    EXPECT_EQ(FastAlloc::Allocate(2049), nullptr);
}

} // namespace
} // namespace qorin
