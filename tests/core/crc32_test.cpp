#include "core/crc32.h"

#include <gtest/gtest.h>

#include <string_view>

namespace qorin {
namespace {

std::span<const std::uint8_t> spanOf(std::string_view text)
{
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// The sums are those of other libraries.
TEST(Crc32, IsTheSumThatOthersKnow)
{
    EXPECT_EQ(crc32({}), 0u);
    EXPECT_EQ(crc32(spanOf("123456789")), 0xCBF43926u);
    constexpr std::string_view Sentence = "The quick brown fox jumps over the lazy dog";
    for (std::size_t i = 0; i <= Sentence.size(); ++i)
        EXPECT_EQ(crc32(spanOf(Sentence.substr(i)), crc32(spanOf(Sentence.substr(0, i)))), 0x414FA339u) << i;
}

} // namespace
} // namespace qorin
