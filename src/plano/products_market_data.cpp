#include "plano/products_market_data.h"

#include "core/numbers.h"
#include "core/tab_fields.h"

namespace qorin {

namespace {

double toAmount(std::optional<std::string_view> field)
{
    constexpr double Most = 1e20;
    const double amount = textToDouble(field.value_or(""));
    return amount > Most ? 0 : amount;
}

} // namespace

ProductsMarketData::ProductsMarketData(std::string_view priceList, const Columns& columns)
{
    cutLine(priceList);
    while (!priceList.empty()) {
        const std::string_view line = cutLine(priceList);
        const auto reference = tabField(line, columns.reference);
        const auto wholesale = tabField(line, columns.wholesalePrice),
                   retail = tabField(line, columns.retailPrice), quantity = tabField(line, columns.quantity);
        if (reference && !reference->empty() && (wholesale || retail || quantity))
            products_.try_emplace(toUpper(*reference),
                                  Product{toAmount(wholesale), toAmount(retail), toAmount(quantity)});
    }
}

std::optional<ProductsMarketData::Product> ProductsMarketData::lookup(std::string_view reference) const
{
    const auto found = products_.find(toUpper(reference));
    return found == products_.end() ? std::nullopt : std::optional(found->second);
}

} // namespace qorin
