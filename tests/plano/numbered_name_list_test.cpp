#include "plano/numbered_name_list.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(NumberedNameList, TakesUpTheNamesThatMatch)
{
    const struct {
        const char *text, *pattern;
        std::vector<NumberedNameList::Entry> entries;
    } cases[] = {
        {"1/Alpha,2/Beta,3/Gamma", "*a", {{1, "Alpha"}, {2, "Beta"}, {3, "Gamma"}}},
        {"1/Alpha,2/Beta,3/Gamma,4/beta,5/Betas", "B?ta", {{2, "Beta"}}},
        {"7/a/b,", "*", {{7, "a/b"}}},
        {",1/x,,2/y", "*", {{1, "x"}, {2, "y"}}}, // a row without a value
        {"7/Shop, Berlin,12/3, 4 to 5,13/", "*", {{7, "Shop, Berlin"}, {12, "3, 4 to 5"}, {13, ""}}},
        {"1/North, 2/South, ", "*", {{1, "North"}, {2, "South"}}},
        {"", "*", {}},
    };
    for (const auto& [text, pattern, entries] : cases) {
        NumberedNameList list;
        list.addMatching(text, pattern);
        EXPECT_EQ(list.getEntries(), entries) << text;
    }
}

} // namespace
} // namespace qorin
