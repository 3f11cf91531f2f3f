#include "player/result_text.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <string>

namespace qorin {
namespace {

TEST(ResultText, CarriesItsLengthAndEndsWithAZero)
{
    const std::u16string text(u"a\0\U0001F600", 4);
    char16_t* result = newResultText(text);
    ASSERT_TRUE(result);
    std::uint32_t bytes = 0;
    std::memcpy(&bytes, reinterpret_cast<const char*>(result) - sizeof bytes, sizeof bytes);
    EXPECT_EQ(bytes, 8u);
    EXPECT_EQ(std::u16string(result, 5), text + u'\0');
    freeResultText(result);
}

} // namespace
} // namespace qorin
