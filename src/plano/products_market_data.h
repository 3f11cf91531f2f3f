// The price list that a planogram's turnover is worked out from: a text of a spreadsheet, with tabs between
// its columns and their names in the first line.
#pragma once

#include "core/encoding.h"

#include <map>
#include <optional>

namespace qorin {

class ProductsMarketData {
public:
    // Numbered from 1; 0 for none.
    struct Columns {
        int reference, wholesalePrice, retailPrice, quantity;
    };

    // What is missing counts as 0, and so does what is higher than any price.
    struct Product {
        double wholesalePrice = 0, retailPrice = 0, quantity = 0;
    };

    // A line needs a reference and one of the numbers. Of several with one reference, the first counts.
    ProductsMarketData(std::string_view priceList, const Columns& columns);

    // Letter case does not count.
    std::optional<Product> lookup(std::string_view reference) const;
    bool isEmpty() const { return products_.empty(); }
    const Columns& getColumns() const { return columns_; }

private:
    Columns columns_;
    std::map<Str, Product, LessIgnoringCase> products_; // by reference
};

} // namespace qorin
