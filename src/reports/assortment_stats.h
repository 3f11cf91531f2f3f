// What was sold, summed up by product and by brand, in each category and in all of them.
//
//     const AssortmentStats stats = readSalesFile(text, *planogram.prefs);
//     rankItems(stats.all.brands, 0.8f);
//     for (const ItemStats* brand : bestFirst(stats.all.brands, &ItemStats::value)) ...
#pragma once

#include "core/str.h"
#include "core/vect_math.h"

#include <deque>
#include <memory>
#include <optional>
#include <vector>

namespace qorin {

struct PlanoValues;

struct SoldFigure {
    double total = 0;
    int rank = 0; // from 1
    bool isBestSeller = false;
};

// A product as its first sale describes it, or a brand, which has no other text than its name.
struct ItemStats {
    std::string_view reference, brand, category, description;
    std::optional<Vect3> size; // depth, width and height in centimetres
    SoldFigure quantity = {}, value = {};
};
using ItemList = std::vector<ItemStats*>;

// Both lists are in the order of the first sales.
struct CategoryStats {
    std::string_view name;
    ItemList products, brands;
};

struct AssortmentStats {
    std::unique_ptr<const Str> file; // in which all the texts stand
    std::deque<ItemStats> items;     // which the lists point to
    CategoryStats all;               // without a name
    std::deque<CategoryStats> categories;
    std::vector<Str> missing; // what no line has, though the planner needs it: "revenue (column D)"
};

// By which items are compared. Null, where the sales file does not tell, leaves them in their order.
using Measure = SoldFigure ItemStats::*;
Measure rankingMeasure(const PlanoValues& choices);
// What the planner has to choose a column for before anybody can rank as he wants: "quantity". Empty when
// nothing is missing.
std::string_view missingRankingColumn(const PlanoValues& choices);

// All that was sold. What came back makes it no smaller, or the best sellers alone could be more than all.
double totalOf(const ItemList& items, Measure measure);

// The order in which a planner finds them in his tables.
ItemList bestFirst(const ItemList& items, Measure measure);

// Gives them their ranks among each other. The best sellers are the first ones that together make up the
// share, from 0 to 1, of all that was sold: the very first at least, when any was sold.
void rankItems(const ItemList& items, float share);

} // namespace qorin
