#include "core/base64.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Base64, EncodesAndDecodes)
{
    Str all;
    for (int byte = 0; byte < 256; ++byte)
        all += static_cast<char>(byte);
    const struct {
        Str bytes;
        const char* text;
    } cases[] = {{"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {"\xFF\xEF\xBE", "/+++"}};
    for (const auto& c : cases) {
        EXPECT_EQ(base64Encode(c.bytes), c.text);
        EXPECT_EQ(base64Decode(c.text), c.bytes);
    }
    for (std::size_t length = 0; length < all.size(); ++length)
        ASSERT_EQ(base64Decode(base64Encode(all.substr(length))), all.substr(length));
}

TEST(Base64, RefusesWhatIsNone)
{
    for (const char* text : {"YW*j", "YWJ", "====", "YWJj====", "YWJj\n", "YW Jj", "YWJ\xE9"})
        EXPECT_EQ(base64Decode(text), std::nullopt) << text;
    EXPECT_EQ(base64Decode("YQ==YmM="), "abc");
}

} // namespace
} // namespace qorin
