#include "plano/products_market_data.h"

#include "core/numbers.h"
#include "core/tab_fields.h"

namespace qorin {

ProductsMarketData::ProductsMarketData(std::string_view priceList, const Columns& columns)
{
    cutAt(priceList, '\n');
    while (!priceList.empty()) {
        std::string_view line = cutAt(priceList, '\n');
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        const auto reference = tabField(line, columns.reference);
        const auto wholesale = tabField(line, columns.wholesalePrice),
                   retail = tabField(line, columns.retailPrice), quantity = tabField(line, columns.quantity);
        if (reference && !reference->empty() && (wholesale || retail || quantity))
            products_.try_emplace(toUpper(*reference), Product{textToFloat(wholesale.value_or("")),
                                                               textToFloat(retail.value_or("")),
                                                               textToFloat(quantity.value_or(""))});
    }
}

std::optional<ProductsMarketData::Product> ProductsMarketData::lookup(std::string_view reference) const
{
    const auto found = products_.find(toUpper(reference));
    return found == products_.end() ? std::nullopt : std::optional(found->second);
}

} // namespace qorin
