#include "plano/products_market_data.h"

#include "core/figure_reader.h"
#include "core/tab_fields.h"

namespace qorin {

ProductsMarketData::ProductsMarketData(std::string_view priceList, const Columns& columns) : columns_(columns)
{
    const FigureReader figures(priceList, {columns.wholesalePrice, columns.retailPrice, columns.quantity});
    cutLine(priceList);
    while (!priceList.empty()) {
        const std::string_view line = cutLine(priceList);
        const auto reference = tabField(line, columns.reference);
        if (reference && !reference->empty() &&
            (tabField(line, columns.wholesalePrice) || tabField(line, columns.retailPrice) ||
             tabField(line, columns.quantity)))
            products_.try_emplace(Str(*reference), Product{figures.read(line, columns.wholesalePrice),
                                                           figures.read(line, columns.retailPrice),
                                                           figures.read(line, columns.quantity)});
    }
}

std::optional<ProductsMarketData::Product> ProductsMarketData::lookup(std::string_view reference) const
{
    const auto found = products_.find(reference);
    return found == products_.end() ? std::nullopt : std::optional(found->second);
}

} // namespace qorin
