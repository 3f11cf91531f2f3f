// What a host gets to know about the products in the columns of a planogram.
#pragma once

#include "core/encoding.h"

#include <set>

namespace qorin {

class ProductsMarketData;
class QorObject;

// The references of the products from left to right, each once, with commas between them.
Str projectStatsText(const QorObject& planogram);

// What they are worth: the turnover with the quantities of the price list, the wholesale value, the retail
// value and the profit of all pieces on the planogram, and the profit as a percentage, with commas between
// them. What no column of the price list tells is left out, and without a list only the commas are left.
Str turnoverText(const QorObject& planogram, const ProductsMarketData* prices, const Str& currency);

// The references of the products that the list does not have, or not with all prices. What is missing counts
// for nothing.
std::set<Str, LessIgnoringCase> findUnpriced(const QorObject& planogram, const ProductsMarketData& prices);

} // namespace qorin
