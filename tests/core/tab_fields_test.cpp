#include "core/tab_fields.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(TabFields, FindsFieldsByNumber)
{
    constexpr std::string_view Line = " a\t\"b\"  \t\t   \t\"\tlast";
    const struct {
        int number;
        std::optional<std::string_view> field, trimmed;
    } cases[] = {
        {-1, {}, {}}, {0, {}, {}},   {1, " a", " a"},     {2, "b", "\"b\""}, {3, {}, {}},
        {4, "", ""},  {5, "", "\""}, {6, "last", "last"}, {7, {}, {}},       {2147483647, {}, {}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(tabField(Line, c.number), c.field) << c.number;
        EXPECT_EQ(tabFieldTrimmed(Line, c.number), c.trimmed) << c.number;
    }
    EXPECT_EQ(tabField("a\t", 2), std::nullopt);
}

} // namespace
} // namespace qorin
