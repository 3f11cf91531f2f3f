#include "reports/project_stats.h"

#include "plano/elements.h"
#include "plano/products_market_data.h"
#include "plano/working_sets.h"

#include <unordered_set>

namespace qorin {

namespace {

Str referenceIn(const SO& column)
{
    return productInside(*column.getObject())->getUserDataValue("reference");
}

} // namespace

Str projectStatsText(const QorObject& planogram)
{
    Str text;
    std::unordered_set<Str> seen;
    for (const SO* const column : productColumnsOf(planogram)) {
        const Str reference = referenceIn(*column);
        if (!reference.empty() && seen.insert(reference).second)
            text.append(text.empty() ? "" : ",").append(reference);
    }
    return text;
}

Turnover computeTurnover(const QorObject& planogram, const ProductsMarketData& prices)
{
    Turnover sums;
    std::unordered_set<Str> seen;
    for (const SO* const column : productColumnsOf(planogram)) {
        const Str reference = toUpper(referenceIn(*column));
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

} // namespace qorin
