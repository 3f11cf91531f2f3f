#include "reports/assortment_stats.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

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
        {{-5, -10}, 1, "| 1 2 "},
        {{0, 0}, 1, "| 1 2 "},
        {{100, 20, -30}, 1, "1 2 | 3 "},
        {{0.1, 0.7, 0.2}, 0.9f, "1 2 | 3 "}, // 0.7 and 0.2 are a little less than 0.9
        {{7, 9, 7}, 1, "2 1 3 | "},
        {{20'000'000, 20'000'001}, 1, "2 1 | "},
        {{}, 1, "| "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(bestSellers(c.quantities, c.share), c.best) << c.share;
}

} // namespace
} // namespace qorin
