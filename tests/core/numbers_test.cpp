#include "core/numbers.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace qorin {
namespace {

TEST(Numbers, ReadTheLongestDecimalPrefix)
{
    const struct {
        const char* text;
        double value;
    } cases[] = {
        {"12.5e3 cm", 12500},
        {" \t+1", 1},
        {"-2.5", -2.5},
        {".5", 0.5},
        {"5.", 5},
        {"1e", 1},
        {"1e+", 1},
        {"1e-2x", 0.01},
        {"--2", 0},
        {"E", 0},
        {"", 0},
        {"nan", 0},
        {"inf", 0},
        {"0x10", 0},
        {"1,5", 1},
        {"1e-5000", 0},
        {"1e99999999999", std::numeric_limits<double>::max()},
        {"-1e400", std::numeric_limits<double>::lowest()},
        {"0.00001e-320", 0},
        {"0e999", 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(textToDouble(c.text), c.value) << c.text;
}

TEST(Numbers, FloatsStayFiniteAndHaveNoNegativeZero)
{
    EXPECT_EQ(textToFloat("1e50"), std::numeric_limits<float>::max());
    EXPECT_EQ(textToFloat("1e-50"), 0);
    for (const char* text : {"-0", "-1e-50", "-1e-400"})
        EXPECT_FALSE(std::signbit(textToFloat(text))) << text;
    EXPECT_FALSE(std::signbit(textToDouble("-0")));
}

TEST(Numbers, IntegersClamp)
{
    EXPECT_EQ(textToInt(" -12abc"), -12);
    EXPECT_EQ(textToInt("99999999999999999999999"), std::numeric_limits<int>::max());
    EXPECT_EQ(textToInt("-2147483649"), std::numeric_limits<int>::min());
    EXPECT_EQ(hexTextToInt("0x1A"), 26u);
    EXPECT_EQ(hexTextToInt("ff zz"), 255u);
    EXPECT_EQ(hexTextToInt("zz"), 0u);
}

TEST(Numbers, AreWrittenWithSixSignificantDigits)
{
    const struct {
        double value;
        const char* text;
    } cases[] = {
        {0.1, "0.1"},       {100, "100"}, {1e6, "1e+06"}, {123456.7, "123457"}, {0.0001, "0.0001"},
        {0.00001, "1e-05"}, {-0.0, "0"},  {-2.5, "-2.5"}, {std::nan(""), "0"},  {INFINITY, "1.79769e+308"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(doubleToText(c.value), c.text);
    EXPECT_EQ(floatToText(0.1f), "0.1");
    EXPECT_EQ(floatToText(-INFINITY), "-3.40282e+38");
}

TEST(Numbers, KeepFixedDecimalsAndWidths)
{
    EXPECT_EQ(decimalsToText(999.9996, 3), "1000.000");
    EXPECT_EQ(decimalsToText(-0.004, 2), "0.00");
    EXPECT_EQ(decimalsToText(-0.006, 2), "-0.01");
    EXPECT_EQ(decimalsToText(2e4, 0), "20000");
    EXPECT_EQ(intToPaddedText(7, 3), "007");
    EXPECT_EQ(intToPaddedText(-5, 4), "00-5");
    EXPECT_EQ(intToPaddedText(12345, 3), "12345");
}

TEST(Numbers, RoundHalvesUpInFixedTexts)
{
    const struct {
        float value;
        int decimals;
        const char* text;
    } cases[] = {
        {3.14159f, 2, "3.14"},   {0.05f, 2, "0.05"},        {0, 3, "0.000"},
        {2.5f, 0, "3"},          {1234.5f, 1, "1234.5"},    {-0.001f, 2, "-0.00"},
        {8388609, 0, "8388609"}, {1e12f, 1, "214748363.2"}, {-INFINITY, 0, "-2147483632"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatFixed(c.value, c.decimals), c.text);
}

} // namespace
} // namespace qorin
