#include "core/units.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace qorin {
namespace {

TEST(Units, ShowLengthsInTheUnitThatSuits)
{
    const struct {
        float millimetres;
        const char* text;
    } cases[] = {
        {12.5f, "12.500 mm"},   {999.9996f, "1000.000 mm"}, {1000, "1.000 m"},
        {-2.5e6f, "-2.500 km"}, {2e10f, "20000 km"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatLength(c.millimetres), c.text);
    EXPECT_EQ(formatSpeed(1.5f), "1.500 m/s");
    EXPECT_EQ(formatUnitLength(2.54f, true), "1.00 \"");
    EXPECT_EQ(formatUnitLength(2.54f, false), "2.54 cm");
}

TEST(Units, ReadLengths)
{
    const struct {
        const char* text;
        float millimetres;
    } cases[] = {
        {"12.5 cm", 125}, {"3m", 3000},     {"1.5e3 dm x", 150000},
        {"1 dam", 10000}, {"2 hm", 200000}, {"-1 km", -1e6f},
        {"+5 cm", 50},    {"1e+3 m", 1e6f}, {"7", 7},
        {"2 in", 2},      {"4 KM", 4},      {"5 mm", 5},
        {"cm", 0},        {"", 0},          {"1e38 km", std::numeric_limits<float>::max()},
    };
    for (const auto& c : cases)
        EXPECT_EQ(parseLength(c.text), c.millimetres) << c.text;
    EXPECT_FLOAT_EQ(parseSpeed("1.5 m/s"), 1.5f);
    EXPECT_FLOAT_EQ(parseSpeed("36 km"), 36000);
    EXPECT_FLOAT_EQ(parseUnitLength("2 cm", true), 5.08f);
    EXPECT_FLOAT_EQ(parseUnitLength("2 \"", false), 2);
}

TEST(Units, ShowTimes)
{
    const struct {
        int hundredths;
        const char* text;
    } cases[] = {
        {0, "0:00"},    {12345, "2:03.45"},  {6000, "1:00"},
        {5, "0:00.05"}, {-9050, "-1:30.50"}, {std::numeric_limits<int>::min(), "-357913:56.48"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatTime(c.hundredths), c.text);
}

TEST(Units, ShowCountsAndAmounts)
{
    const struct {
        double value;
        const char *count, *amount;
    } cases[] = {
        {0, "0", "0.00"},
        {2.49, "2", "2.49"},
        {2.5, "3", "2.50"},
        {2.1f + 0.4, "3", "2.50"}, // in double precision a little less
        {-0.004, "0", "0.00"},
        {999.995, "1'000", "1'000.00"},
        {-1234.5, "-1'234", "-1'234.50"},
        {-123456, "-123'456", "-123'456.00"},
        {8388609, "8'388'609", "8'388'609.00"},
        {123456789.25, "123'456'789", "123'456'789.25"},
        {1e300, "9'000'000'000'000'000'000", "90'000'000'000'000'000.00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(formatQuantity(c.value), c.count);
        EXPECT_EQ(formatAmount(c.value), c.amount);
    }
}

TEST(Units, ReadTimes)
{
    const struct {
        const char* text;
        int hundredths;
    } cases[] = {
        {"1:30", 9000},    {"1:30.5", 9050},   {"1:30.5 ", 9050},
        {"1:30.05", 9005}, {"1:30.129", 9012}, {"45.5", 4550},
        {"45", 4500},      {"2:", 12000},      {":30", 0},
        {"", 0},           {"x", 0},           {"99999999999999999999:99", std::numeric_limits<int>::max()},
    };
    for (const auto& c : cases)
        EXPECT_EQ(parseTime(c.text), c.hundredths) << c.text;
}

TEST(Units, ShowAndReadRatios)
{
    const struct {
        float ratio;
        const char* text;
    } cases[] = {
        {2.5f, "2.5000:1"},     {1234, "1234.00:1"},  {200000, "200000:1"}, {0.01f, "1:100.0000"},
        {0.0005f, "1:2000.00"}, {-0.5f, "-1:2.0000"}, {0, "1:2147483632"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatRatio(c.ratio), c.text);

    EXPECT_EQ(parseRatio("-1:4"), -0.25f);
    EXPECT_EQ(parseRatio("2.5:1"), 2.5f);
    EXPECT_EQ(parseRatio("-3"), -3.0f);
    for (const char* text : {"1:0", "-1:0", "1:"})
        EXPECT_EQ(parseRatio(text), std::nullopt) << text;
    EXPECT_TRUE(std::isfinite(*parseRatio("1:1e-45")));
}

TEST(Units, ShowAndReadAnglesAndPercentages)
{
    EXPECT_EQ(formatDegrees(parseDegrees("-22.5\u00B0"), 1), "-22.5 \u00B0");
    EXPECT_EQ(formatDegrees(1.5707964f, 3), "90.000 \u00B0");
    EXPECT_EQ(formatPercent(parsePercent("12.5 %")), "12.500 %");
    EXPECT_EQ(formatPercent(-0.000004f), "0.000 %");
    EXPECT_EQ(formatPercent(-0.000006f), "-0.001 %");
    EXPECT_EQ(formatPixels(640), "640.000 pels");
}

TEST(Units, KnowColumnLetters)
{
    EXPECT_EQ(columnLetterIndex("c"), 3);
    EXPECT_EQ(columnLetterIndex("Z9"), 26);
    for (const char* text : {"1", "", "\xC3\xA9"})
        EXPECT_EQ(columnLetterIndex(text), 0) << text;
}

} // namespace
} // namespace qorin
