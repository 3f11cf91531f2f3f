#include "reports/assortment_stats.h"

#include "core/numbers.h"
#include "plano/plano_prefs.h"

#include <algorithm>
#include <tuple>

namespace qorin {

Measure rankingMeasure(const PlanoValues& choices)
{
    enum Ranking { ByValue = 0, ByQuantity = 1 };
    switch (choices.assortmentAnalysisRanking) {
    case ByValue:
        return &ItemStats::value;
    case ByQuantity:
        return &ItemStats::quantity;
    default:
        return nullptr;
    }
}

double totalOf(const ItemList& items, Measure measure)
{
    double total = 0;
    for (const ItemStats* const item : items)
        total += (item->*measure).total;
    return total;
}

// Planners compare tables with those of earlier years, in which figures were told apart in single precision
// only. Of those that are the same there, the ones that were rounded down come first, the last at the front.
ItemList bestFirst(const ItemList& items, Measure measure)
{
    if (!measure)
        return items;
    constexpr float Lowest = -1e20f; // what is not above it was no sale
    struct Place {
        float figure;
        std::ptrdiff_t order;
        ItemStats* item;
    };
    std::vector<Place> places;
    places.reserve(items.size());
    for (ItemStats* const item : items) {
        const double figure = (item->*measure).total;
        const auto rounded = static_cast<float>(figure);
        const auto number = static_cast<std::ptrdiff_t>(places.size());
        if (figure > Lowest)
            places.push_back({rounded, figure > rounded ? -1 - number : number, item});
    }
    std::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return std::tie(b.figure, a.order) < std::tie(a.figure, b.order);
    });
    ItemList best(places.size());
    std::transform(places.begin(), places.end(), best.begin(), [](const Place& place) { return place.item; });
    return best;
}

void rankItems(const ItemList& items, float share)
{
    const double wanted = exactShare(share);
    for (const Measure measure : {&ItemStats::quantity, &ItemStats::value}) {
        const double total = totalOf(items, measure);
        int rank = 0;
        double sold = 0;
        bool isBestSeller = true;
        for (ItemStats* const item : bestFirst(items, measure)) {
            SoldFigure& figure = item->*measure;
            figure.rank = ++rank;
            figure.isBestSeller = isBestSeller;
            sold += figure.total;
            isBestSeller = isBestSeller && total > 0 && sold / total < wanted;
        }
    }
}

double exactShare(float share) { return textToDouble(floatToText(share)); }

} // namespace qorin
