// What a host gets to know about the products in the columns of a planogram.
#pragma once

#include "core/str.h"

namespace qorin {

class ProductsMarketData;
class QorObject;

// Their references from left to right, each once, with commas between them.
Str projectStatsText(const QorObject& planogram);

// Products that the price list does not have count for nothing.
struct Turnover {
    double wholesaleValue = 0, retailValue = 0; // of all pieces on the planogram
    double turnover = 0;                        // with the quantities of the price list
};
Turnover computeTurnover(const QorObject& planogram, const ProductsMarketData& prices);

} // namespace qorin
