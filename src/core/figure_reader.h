// Reads the figures of a spreadsheet's text as people of all countries write them: "CHF 1'234.50",
// "1.234,50-", "(12,34,567.00)", "1,5E+06".
//
//     const FigureReader figures(table, {3, 4});
//     const double price = figures.read(line, 3);
//
// "1,234" alone does not tell whether its comma marks thousands or decimals. The rest of the table does.
#pragma once

#include "core/str.h"

#include <map>
#include <vector>

namespace qorin {

class FigureReader {
public:
    // The first line of the table has names. Columns are numbered from 1; 0 is none.
    FigureReader(std::string_view table, const std::vector<int>& columns);

    // What is missing or no number counts as 0, and so does what is higher than any amount.
    double read(std::string_view line, int column) const;

    // Whether any line has a number there.
    bool hasFigures(int column) const { return columns_.at(column).hasNumbers; }

private:
    struct Column {
        bool hasNumbers = false, hasSmallWholeNumbers = false;
    };

    std::map<int, Column> columns_;
    char decimalSign_ = 0; // that most numbers prove; 0 when none is ahead
};

} // namespace qorin
