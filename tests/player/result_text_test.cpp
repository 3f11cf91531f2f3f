#include "player/result_text.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <string>

namespace qorin {
namespace {

TEST(ResultText, CarriesItsLengthAndEndsWithAZero)
{
    const std::string text("a\0\xF0\x9F\x98\x80", 6);
    char16_t* result = newResultText(text);
    ASSERT_TRUE(result);
    std::uint32_t bytes = 0;
    std::memcpy(&bytes, reinterpret_cast<const char*>(result) - sizeof bytes, sizeof bytes);
    EXPECT_EQ(bytes, 8u);
    EXPECT_EQ(std::u16string(result, 5), std::u16string(u"a\0\U0001F600", 5));
    freeResultText(result);
}

} // namespace
} // namespace qorin
