#include "reports/assortment_stats.h"
#include "tests/dice.h"

#include <gmock/gmock.h>

#include <cmath>

namespace qorin {
namespace {

// What a search for the best item that is left gives, again and again, with the best figure so far in single
// precision.
ItemList searchForBest(const ItemList& items, Measure measure)
{
    ItemList found;
    for (;;) {
        float best = -1e20f;
        ItemStats* next = nullptr;
        for (ItemStats* const item : items) {
            const double figure = (item->*measure).total;
            if (figure > best && std::find(found.begin(), found.end(), item) == found.end()) {
                best = static_cast<float>(figure);
                next = item;
            }
        }
        if (!next)
            return found;
        found.push_back(next);
    }
}

TEST(AssortmentStats, HasTheOrderOfASearchForTheBestItem)
{
    constexpr double Figures[] = {0, 0.7, 3, -0.7, 1234.56, 16777217, -1e20, -2e20, 1e39};
    Dice dice;
    for (int round = 0; round < 20'000; ++round) {
        std::vector<ItemStats> stats(dice.below(9));
        ItemList items;
        for (ItemStats& item : stats) {
            const double figure = Figures[dice.below(std::size(Figures))];
            // Up to two steps of single precision away, in quarters.
            const double step = std::abs(figure) * 0x1p-25;
            item.value.total = figure + (static_cast<double>(dice.below(17)) - 8) * step;
            items.push_back(&item);
        }
        ASSERT_EQ(bestFirst(items, &ItemStats::value), searchForBest(items, &ItemStats::value));
    }
}

// The best ones in front, then "|", of products with these quantities.
Str bestSellers(const std::vector<double>& quantities, float share)
{
    std::vector<ItemStats> stats(quantities.size());
    ItemList items;
    for (ItemStats& item : stats) {
        item.quantity.total = quantities[items.size()];
        items.push_back(&item);
    }
    rankItems(items, share);
    Str text;
    for (const bool isBest : {true, false}) {
        for (const ItemStats& item : stats)
            if (item.quantity.isBestSeller == isBest)
                text += std::to_string(item.quantity.rank) + ' ';
        text += isBest ? "| " : "";
    }
    return text;
}

TEST(AssortmentStats, MarksTheBestSellersThatMakeUpAShare)
{
    const struct {
        std::vector<double> quantities;
        float share;
        const char* best;
    } cases[] = {
        {{20, 50, 30}, 0.5f, "1 | 3 2 "},
        {{20, 50, 30}, 0.6f, "1 2 | 3 "},
        {{20, 50, 30}, 0.8f, "1 2 | 3 "}, // exactly
        {{20, 50, 30}, 0, "1 | 3 2 "},
        {{0, 50, 1e-9, 0}, 1, "1 2 | 3 4 "},
        {{-5, 10, 10}, 1, "1 2 | 3 "},
        {{-5, -10}, 1, "1 | 2 "},
        {{}, 1, "| "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(bestSellers(c.quantities, c.share), c.best) << c.share;
}

} // namespace
} // namespace qorin
