#include "reports/project_stats.h"

#include "core/numbers.h"
#include "core/units.h"
#include "plano/elements.h"
#include "plano/products_market_data.h"
#include "plano/working_sets.h"

namespace qorin {

namespace {

Str referenceIn(const SO& column)
{
    return productInside(*column.getObject())->getUserDataValue("reference");
}

bool hasPrices(const ProductsMarketData& prices, const Str& reference)
{
    const auto product = prices.lookup(reference);
    const ProductsMarketData::Columns& columns = prices.getColumns();
    return product && (product->wholesalePrice != 0 || !columns.wholesalePrice) &&
           (product->retailPrice != 0 || !columns.retailPrice);
}

struct Turnover {
    double wholesaleValue = 0, retailValue = 0; // of all pieces on the planogram
    double turnover = 0;                        // with the quantities of the price list
};

Turnover computeTurnover(const QorObject& planogram, const ProductsMarketData& prices)
{
    Turnover sums;
    std::set<Str, LessIgnoringCase> seen;
    for (const SO* const column : productColumnsOf(planogram)) {
        const Str reference = referenceIn(*column);
        const auto product = prices.lookup(reference);
        if (!product)
            continue;
        const int pieces = countProducts(*column->getObject());
        sums.wholesaleValue += product->wholesalePrice * pieces;
        sums.retailValue += product->retailPrice * pieces;
        if (seen.insert(reference).second)
            sums.turnover += product->retailPrice * product->quantity;
    }
    return sums;
}

} // namespace

Str projectStatsText(const QorObject& planogram)
{
    Str text;
    std::set<Str, LessIgnoringCase> seen;
    for (const SO* const column : productColumnsOf(planogram)) {
        const Str reference = referenceIn(*column);
        if (!reference.empty() && seen.insert(reference).second)
            text.append(text.empty() ? "" : ",").append(reference);
    }
    return text;
}

Str turnoverText(const QorObject& planogram, const ProductsMarketData* prices, const Str& currency)
{
    if (!prices)
        return ",,,,";
    const auto& [reference, wholesalePrice, retailPrice, quantity] = prices->getColumns();
    const bool hasProfit = wholesalePrice && retailPrice;
    const Turnover sums = computeTurnover(planogram, *prices);
    const double profit = sums.retailValue - sums.wholesaleValue;
    Str text;
    const auto add = [&](double amount, bool isKnown) {
        text += isKnown ? decimalsToText(amount, 2) + ' ' + currency + ',' : Str(",");
    };
    add(sums.turnover, retailPrice && quantity);
    add(sums.wholesaleValue, wholesalePrice);
    add(sums.retailValue, retailPrice);
    add(profit, hasProfit);
    const double cost = sums.wholesaleValue + 1e-20; // what costs nothing brings a huge percentage
    return hasProfit ? text + formatPercent(static_cast<float>(profit) / static_cast<float>(cost)) : text;
}

std::set<Str, LessIgnoringCase> findUnpriced(const QorObject& planogram, const ProductsMarketData& prices)
{
    std::set<Str, LessIgnoringCase> unpriced;
    for (const SO* const column : productColumnsOf(planogram))
        if (const Str reference = referenceIn(*column); !reference.empty() && !hasPrices(prices, reference))
            unpriced.insert(reference);
    return unpriced;
}

} // namespace qorin
