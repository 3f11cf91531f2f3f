#include "core/figure_reader.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(FigureReader, ReadsWhatPeopleWrite)
{
    const std::pair<const char*, double> cases[] = {
        // Both marks, or one of them again and again.
        {"1,234.50", 1234.5},
        {"1.234,50", 1234.5},
        {"12,34,567.00", 1234567},
        {"1,234,567", 1234567},
        {"1.234.567", 1234567},
        // One, which cannot mark thousands.
        {"3588,50", 3588.5},
        {"0,125", 0.125},
        {"1234,500", 1234.5},
        {"1'234.500", 1234.5},
        {"1 234,500", 1234.5},
        {".5", 0.5},
        // What may stand between digits.
        {"12\u2019345", 12345},
        {"1 234\u00A0567\u2009890\u202F123", 1234567890123},
        {"12 34", 12},
        {"12 3456", 12},
        {"1..5", 1},
        // In front, and behind.
        {" +7 pieces", 7},
        {"$1,234.50", 1234.5},
        {"$.50", 0.5},
        {"R$ 12,5", 12.5},
        {"kr. 12,5", 12.5},
        {"Rs.500", 500},
        {"CHF 12.-", 12},
        {"CHF -.95", 0.95},
        {"Fr. \u2013,95", 0.95},
        {"CHF -1.95", -1.95},
        {"-.95", -0.95},
        {"z\u0142 12,5", 12.5},
        {"-\u20AC12,5", -12.5},
        {"\u20AC -12,5", -12.5},
        {"\u221212,5 \u20AC", -12.5},
        {"12,5-", -12.5},
        {"(12,5)", -12.5},
        // Large ones, as spreadsheets write them.
        {"1.5E+06", 1.5e6},
        {"1,23E+05 \u20AC", 123000},
        {"-1.234e5", -123400},
        {"25E-2", 0.25},
        {"12 each", 12},
        // No numbers.
        {"about 5", 0},
        {"#5", 0},
        {"-", 0},
        {"nan", 0},
        {"1000000000000000000000", 0},
    };
    for (const auto& [text, figure] : cases)
        EXPECT_DOUBLE_EQ(FigureReader(Str("Price\n") + text, {1}).read(text, 1), figure) << text;
}

// The first line behind the names has what only the others tell.
TEST(FigureReader, LearnsFromTheTableWhatMarksThousands)
{
    const struct {
        const char* lines;
        double first, second = 0;
    } cases[] = {
        {"1,234", 1234},
        {"1.234", 1.234},
        {"1.234\n2,5", 1234},
        {"1,234\n2,5", 1.234},
        {"1,234\n2.5\n2,5\n3,5", 1.234},
        {"1.234\n2.345.678", 1234},          // which proves the comma
        {"1.234\n56", 1234},                 // pieces
        {"1.234\n1000\n0", 1.234},           // which are none
        {"1.234\n56\n2.5", 1.234},           // a proof counts more
        {"1.234\t1.234\n\t5", 1.234, 1234},  // each column has its own
        {"1.234\t1.234\n\t5,5", 1234, 1234}, // but one sign for all
        {"1.234\t\t5,5", 1.234},             // elsewhere stand no figures
    };
    for (const auto& [lines, first, second] : cases) {
        const FigureReader figures(Str("5,5\t5,5\n") + lines, {1, 2});
        const std::string_view line = before(lines, '\n');
        EXPECT_DOUBLE_EQ(figures.read(line, 1), first) << lines;
        EXPECT_DOUBLE_EQ(figures.read(line, 2), second) << lines;
    }
}

} // namespace
} // namespace qorin
