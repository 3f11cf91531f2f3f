#include "reports/assortment_report.h"

#include "core/numbers.h"
#include "core/units.h"
#include "plano/plano_prefs.h"
#include "reports/sales_file.h"

#include <algorithm>
#include <functional>

namespace qorin {

namespace {

struct Column {
    Str head;
    // Gets what this item and all before it make together, of the figure that they are ranked by.
    std::function<WSCell(const ItemStats&, double)> cell;
};

Str formatShare(double part, double total)
{
    return decimalsToText(part != 0 && total != 0 ? part / total * 100 : 0, 2) + '%';
}

void addFigures(std::vector<Column>& columns, const Str& name, Measure measure, Str (*format)(double),
                const ItemList& items, Measure ranking)
{
    const double total = totalOf(items, measure);
    constexpr std::string_view BestSeller = "#c0ffc0", OtherSeller = "#ffc0c0";
    const Str cumulated = "Cumulated " + toLower(name), share = "<br>(% aggregate)";
    columns.push_back({name + "<br>Rank", [=](const ItemStats& item, double) {
                           return WSCell{intToText((item.*measure).rank)};
                       }});
    columns.push_back(
        {name, [=](const ItemStats& item, double) { return WSCell{format((item.*measure).total)}; }});
    columns.push_back({name + share, [=](const ItemStats& item, double) {
                           return WSCell{formatShare((item.*measure).total, total)};
                       }});
    if (measure != ranking)
        return;
    columns.push_back({cumulated, [=](const ItemStats&, double sum) { return WSCell{format(sum)}; }});
    columns.push_back({cumulated + share, [=](const ItemStats& item, double sum) {
                           return WSCell{formatShare(sum, total),
                                         (item.*measure).isBestSeller ? BestSeller : OtherSeller};
                       }});
}

// Those that the sales file gives something for.
std::vector<Column> columnsFor(const CategoryStats& category, const ItemList& items, const PlanoValues& choices)
{
    std::vector<Column> columns;
    const auto addTexts = [&](const char* head, Str ItemStats::*text, bool isShown) {
        if (isShown)
            columns.push_back({head, [text](const ItemStats& item, double) { return WSCell{item.*text}; }});
    };
    const bool areProducts = &items == &category.products;
    const bool areOfAll = areProducts && category.name.empty();
    addTexts("Reference", &ItemStats::reference, areProducts && choices.referenceColumnIndex);
    addTexts("Brand", &ItemStats::brand, choices.brandColumnIndex);
    addTexts("Category", &ItemStats::category, areOfAll && choices.categoryColumnIndex);
    addTexts("Description", &ItemStats::description, areProducts && choices.descriptionColumnIndex);

    const Measure ranking = rankingMeasure(choices);
    if (choices.quantityColumnIndex)
        addFigures(columns, "Quantity", &ItemStats::quantity, formatCount, items, ranking);
    if (hasRevenue(choices))
        addFigures(columns, "Revenue", &ItemStats::value, formatAmount, items, ranking);
    return columns;
}

Str summaryOf(const ItemList& items, std::string_view what, float bestSellerShare)
{
    rankItems(items, bestSellerShare);
    const auto countBest = [&](Measure measure) {
        return intToText(std::count_if(items.begin(), items.end(), [measure](const ItemStats* item) {
            return (item->*measure).isBestSeller;
        }));
    };
    Str text = "  " + intToText(static_cast<std::int64_t>(items.size())) + ' ' + Str(what) + '\n';
    text += "    " + countBest(&ItemStats::quantity) + " volume best sellers\n";
    text += "    " + countBest(&ItemStats::value) + " value best sellers\n";
    return text;
}

Str summaryOf(const CategoryStats& category, float bestSellerShare)
{
    return summaryOf(category.brands, "brands", bestSellerShare) +
           summaryOf(category.products, "references", bestSellerShare) + '\n';
}

} // namespace

Str writeAnalysis(const CategoryStats& category, const PlanoValues& choices, WSSheet::Form form)
{
    WSSheet sheet(form);
    enum AggregateType { Products = 0, Brands = 1 };
    const int type = choices.assortmentAnalysisAggregateType;
    if (type != Products && type != Brands)
        return sheet.text();

    const ItemList& items = type == Products ? category.products : category.brands;
    const std::vector<Column> columns = columnsFor(category, items, choices);
    std::vector<WSCell> cells;
    for (const Column& column : columns)
        cells.push_back({column.head});
    sheet.addLine(cells);

    rankItems(items, choices.assortAnalysisBestSellers);
    const Measure ranking = rankingMeasure(choices);
    double sum = 0;
    for (const ItemStats* const item : bestFirst(items, ranking)) {
        sum += ranking ? (item->*ranking).total : 0;
        cells.clear();
        for (const Column& column : columns)
            cells.push_back(column.cell(*item, sum));
        sheet.addLine(cells);
    }
    return sheet.text();
}

Str writeSummary(const AssortmentStats& stats, float bestSellerShare)
{
    Str text = "Total\n" + summaryOf(stats.all, bestSellerShare);
    for (const CategoryStats& category : stats.categories)
        text += category.name + '\n' + summaryOf(category, bestSellerShare);
    return text;
}

} // namespace qorin
