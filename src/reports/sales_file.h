// The sales of a shop: a text of a spreadsheet, with tabs between its columns and their names in the first
// line. The planner's choices say which column means what.
#pragma once

#include "reports/assortment_stats.h"

namespace qorin {

class FigureReader;
struct PlanoValues;

// Of which figure a column is missing for the file to tell what was earned: "unit price". Empty for none.
std::string_view missingRevenueColumn(const PlanoValues& choices);
inline bool hasRevenue(const PlanoValues& choices) { return missingRevenueColumn(choices).empty(); }

// Lines with one reference, in any letter case, are one product; without a reference the description takes
// its place. What is missing, or no number, counts as 0.
AssortmentStats readSalesFile(Str file, const PlanoValues& choices);

// Depth, width and height in centimetres, from the columns of these numbers. Nothing when one of them is
// missing.
struct SizeColumns {
    int depth, width, height;
};
std::optional<Vect3> readSize(std::string_view line, const SizeColumns& columns, const FigureReader& figures);

} // namespace qorin
