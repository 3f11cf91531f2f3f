// What a host gets to know about the products in the columns of a planogram.
#pragma once

#include "core/str.h"

namespace qorin {

class ProductsMarketData;
class QorObject;

// The references of the products from left to right, each once, with commas between them.
Str projectStatsText(const QorObject& planogram);

// What they are worth: the turnover with the quantities of the price list, the wholesale value, the retail
// value and the profit of all pieces on the planogram, and the profit as a percentage, with commas between
// them. Products that the price list does not have count for nothing; without one only the commas are left.
Str turnoverText(const QorObject& planogram, const ProductsMarketData* prices, const Str& currency);

} // namespace qorin
