#include "core/value_text.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(ValueText, ReadsTruthValues)
{
    for (const char* text : {"True", "true", "Tx", "t"})
        EXPECT_TRUE(textToBool(text)) << text;
    for (const char* text : {"False", "f", "", " True", "1"})
        EXPECT_FALSE(textToBool(text)) << text;
}

TEST(ValueText, OrdersTheEndsOfARange)
{
    const struct {
        const char* text;
        const char* range;
    } cases[] = {
        {"[ 1 ; 2 ]", "[ 1 ; 2 ]"}, {"3;1", "[ 1 ; 3 ]"},     {"1 to 2", "[ 1 ; 2 ]"},
        {"5", "[ 5 ; 5 ]"},         {"-1,-2", "[ -2 ; -1 ]"}, {"", "[ 0 ; 0 ]"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(doubleRangeToText(textToDoubleRange(c.text)), c.range) << c.text;
}

TEST(ValueText, KeepsPairsAndColorsWithinTheirBounds)
{
    const struct {
        const char* text;
        const char* pair;
        const char* color;
    } cases[] = {
        {"640 x 480", "640 x 480", "255,255,0"},
        {"255,128,0", "255 x 128", "255,128,0"},
        {"-5 x 20000", "0 x 10000", "0,255,0"},
        {"2.5", "3 x 3", "3,0,0"},
        {" 1,2", "0 x 1", "0,1,2"},
        {"1e30;-1e30;99999999999", "10000 x 0", "255,0,255"},
        {"", "0 x 0", "0,0,0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(shortPairToText(textToShortPair(c.text)), c.pair) << c.text;
        EXPECT_EQ(color24ToText(textToColor24(c.text)), c.color) << c.text;
    }
}

TEST(ValueText, ReadsAndWritesVectors)
{
    EXPECT_EQ(vector3ToText(textToVect3("1.5, -2e-1 ;0.1234567")), "1.5,-0.2,0.123457");
    EXPECT_EQ(vector3ToText(textToVect3(" 1,2")), "0,1,2");
    EXPECT_EQ(vector2ToText({0.5f, 1e7f}), "0.5,1e+07");
}

} // namespace
} // namespace qorin
