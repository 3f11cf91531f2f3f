#include "core/sql_text.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(SqlText, DoublesSingleQuotesOnly)
{
    EXPECT_EQ(sqlQuote("O'Brien's \"x\" \\"), "'O''Brien''s \"x\" \\'");
    EXPECT_EQ(sqlQuote(""), "''");
    EXPECT_EQ(sqlEscape("'a'"), "''a''");
}

} // namespace
} // namespace qorin
