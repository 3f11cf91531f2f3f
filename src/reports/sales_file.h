// The sales of a shop: a text of a spreadsheet, with tabs between its columns and their names in the first
// line. The planner's choices say which column means what.
#pragma once

#include "reports/assortment_stats.h"

namespace qorin {

class FigureReader;
struct PlanoValues;

// Whether the file tells what was earned.
bool hasRevenue(const PlanoValues& choices);

// Lines with one reference are one product; without a reference the description takes its place. What is
// missing, or no number, counts as 0.
AssortmentStats readSalesFile(Str file, const PlanoValues& choices);

// Depth, width and height in centimetres, from the columns of these numbers. Nothing when one of them is
// missing.
struct SizeColumns {
    int depth, width, height;
};
std::optional<Vect3> readSize(std::string_view line, const SizeColumns& columns, const FigureReader& figures);

} // namespace qorin
