#include "reports/assortment_stats.h"

#include "core/numbers.h"
#include "plano/plano_prefs.h"
#include "reports/sales_file.h"

#include <algorithm>

namespace qorin {

namespace {

enum Ranking { ByValue = 0, ByQuantity = 1 };

} // namespace

Measure rankingMeasure(const PlanoValues& choices)
{
    if (choices.analysisRanking == ByValue && hasRevenue(choices))
        return &ItemStats::value;
    if (choices.analysisRanking == ByQuantity && choices.salesQuantityColumn != 0)
        return &ItemStats::quantity;
    return nullptr;
}

std::string_view missingRankingColumn(const PlanoValues& choices)
{
    switch (choices.analysisRanking) {
    case ByValue:
        return missingRevenueColumn(choices);
    case ByQuantity:
        return choices.salesQuantityColumn ? "" : "quantity";
    default:
        return "";
    }
}

double totalOf(const ItemList& items, Measure measure)
{
    double total = 0;
    for (const ItemStats* const item : items)
        total += std::max((item->*measure).total, 0.0);
    return total;
}

ItemList bestFirst(const ItemList& items, Measure measure)
{
    ItemList best = items;
    if (measure)
        std::stable_sort(best.begin(), best.end(), [measure](const ItemStats* a, const ItemStats* b) {
            return (a->*measure).total > (b->*measure).total;
        });
    return best;
}

void rankItems(const ItemList& items, float share)
{
    // Sums of one and the same figures differ in their last bits with the order of the products.
    constexpr double Exact = 1 - 1e-12;
    // 0.8 in single precision is a little more than that, so that 80 of 100 would not reach it.
    const double wanted = textToDouble(floatToText(share)) * Exact;
    for (const Measure measure : {&ItemStats::quantity, &ItemStats::value}) {
        const double enough = wanted * totalOf(items, measure);
        int rank = 0;
        double sold = 0;
        for (ItemStats* const item : bestFirst(items, measure)) {
            SoldFigure& figure = item->*measure;
            figure.rank = ++rank;
            figure.isBestSeller = figure.total > 0 && (rank == 1 || sold < enough);
            sold += std::max(figure.total, 0.0);
        }
    }
}

} // namespace qorin
