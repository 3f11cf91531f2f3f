#include "core/str.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Str, CutsListsAtASeparator)
{
    Str text = "a,b,";
    EXPECT_EQ(cutAt(text, ','), "a");
    EXPECT_EQ(cutAt(text, ','), "b");
    EXPECT_EQ(text, "");
    text = ",x";
    EXPECT_EQ(cutAt(text, ','), "");
    EXPECT_EQ(text, "x");
}

TEST(Str, CutsRunsOfNumberCharacters)
{
    std::string_view text = "12.5e3 cm,-3";
    EXPECT_EQ(cutNumber(text), "12.5e3");
    EXPECT_EQ(cutNumber(text), "");
    EXPECT_EQ(cutNonNumber(text), " cm,");
    EXPECT_EQ(cutNumber(text), "-3");
    EXPECT_EQ(cutNonNumber(text), "");
}

TEST(Str, EditsInPlace)
{
    Str text = "0012";
    trimLeading(text, '0');
    EXPECT_EQ(text, "12");
    text = "000";
    trimLeading(text, '0');
    EXPECT_EQ(text, "");
    text = "   ";
    trimTrailing(text, ' ');
    EXPECT_EQ(text, "");
    text = "a/b/c.txt";
    truncateAtLast(text, '/');
    EXPECT_EQ(text, "a/b");
    truncateAtLast(text, '.');
    EXPECT_EQ(text, "a/b");
}

TEST(Str, KnowsIdentifiers)
{
    for (const char* text : {"a", "a_1"})
        EXPECT_TRUE(isIdentifier(text)) << text;
    for (const char* text : {"_a", "1a", "a-b", "", "\xC3\xA9"})
        EXPECT_FALSE(isIdentifier(text)) << text;
}

} // namespace
} // namespace qorin
