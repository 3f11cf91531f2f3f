#include "core/tab_fields.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(TabFields, FindsFieldsByNumber)
{
    constexpr std::string_view Line = " a\t\"b\"  \t\t   \t\"\tlast";
    const struct {
        int number;
        std::optional<std::string_view> field;
    } cases[] = {
        {-1, {}}, {0, {}}, {1, " a"},   {2, "b"}, {3, {}},
        {4, ""},  {5, ""}, {6, "last"}, {7, {}},  {2147483647, {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(tabField(Line, c.number), c.field) << c.number;
    EXPECT_EQ(tabField("a\t", 2), std::nullopt);
}

TEST(TabFields, ReadWhatSpreadsheetsWrite)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"\"Sales\n2025\"\tB\r\nx\t\"\"", "\"Sales 2025\"\tB\r\nx\t\"\""},
        {"\"TV 32\"\"\"\t\"\"\"\"\n\"\"\"A\"\" b\"\r\n", "\"TV 32\"\"\t\"\"\"\n\"\"A\" b\"\r\n"},
        {"\"open\n1\t2\n\"a\" b\t\"\"c\"\"\t5\"\"", "\"open\n1\t2\n\"a\" b\t\"\"c\"\"\t5\"\""}, // by hand
        {"A\tB\r1\t2\r", "A\tB\n1\t2\n"},
        {"\"", "\""},
        {"", ""},
        {"PK\x03\x04\t1\n2\t3", ""},
    };
    for (const auto& [file, rows] : cases)
        EXPECT_EQ(readSpreadsheet(file), rows);
}

TEST(TabFields, TellOtherSeparatorsFromTextsInOneColumn)
{
    constexpr std::string_view Others[] = {
        "Article;Revenue\r\nA;3588,50\r\n\r\nB;1,5\r\nTotal",
        "\"Article\",\"Name\",\"Revenue\"\n\"A\",\"Milk, 1l\",\"1,234.50\"\nB,,3",
        "Article,Revenue\nA,3,50\nB\t,3,50\nC,4"};
    for (const std::string_view file : Others)
        EXPECT_EQ(readSpreadsheet(file), "") << file;
    constexpr std::string_view OneColumn[] = {"Article\nMilk 3,5%\nMilk 1,5%\nA;B",
                                              "Article, size\nMilk, 1l\nButter, 250g",
                                              "\"Article,size\"\n\"Milk,1l\"\n\"Butter,250g\"",
                                              "Article (brand;name)\nMilk\nButter;fresh\nBread",
                                              "Sales;2025\nA;1\t5\nB;1\t6",
                                              "Article;\t\nA;\nB;",
                                              "One;line"};
    for (const std::string_view file : OneColumn)
        EXPECT_EQ(readSpreadsheet(file), file);
}

} // namespace
} // namespace qorin
