// What a planner gets to read of his sales.
#pragma once

#include "reports/assortment_stats.h"
#include "reports/worksheet.h"

namespace qorin {

// A table of the products or brands of a category, as the planner has chosen, the best ones first. It has the
// columns that the sales file gives something for.
Str writeAnalysis(const CategoryStats& category, const PlanoValues& choices, WSSheet::Form form);

// How many brands, products and best sellers there are, in all and in each category.
Str writeSummary(const AssortmentStats& stats, float bestSellerShare);

} // namespace qorin
