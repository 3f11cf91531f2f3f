#include "reports/assortment_report.h"

#include "core/numbers.h"
#include "core/units.h"
#include "plano/plano_prefs.h"
#include "reports/sales_file.h"

#include <algorithm>
#include <functional>

namespace qorin {

namespace {

struct TableLine {
    const ItemStats& item;
    double sum; // of this item and all before it, by the figure that ranks them
};

struct Column {
    Str head;
    std::function<WSCell(const TableLine&)> cell;
};

Str formatShare(double part, double total)
{
    return decimalsToText(part != 0 && total != 0 ? part / total * 100 : 0, 2) + '%';
}

void addFigures(std::vector<Column>& columns, const Str& name, Measure measure, Str (*format)(double),
                const ItemList& items, Measure ranking)
{
    const auto add = [&](const Str& head, auto cell) { columns.push_back({head, cell}); };
    const auto figure = [measure](const TableLine& line) { return line.item.*measure; };
    const double total = totalOf(items, measure);
    const Str cumulated = "Cumulated " + toLower(name), share = "\n(% aggregate)";
    add(name + "\nRank", [=](const TableLine& line) { return intToText(figure(line).rank); });
    add(name, [=](const TableLine& line) { return format(figure(line).total); });
    add(name + share, [=](const TableLine& line) { return formatShare(figure(line).total, total); });
    if (measure != ranking)
        return;
    constexpr std::string_view BestSeller = "#c0ffc0", OtherSeller = "#ffc0c0";
    add(cumulated, [=](const TableLine& line) { return format(line.sum); });
    add(cumulated + share, [=](const TableLine& line) {
        return WSCell(formatShare(line.sum, total), figure(line).isBestSeller ? BestSeller : OtherSeller);
    });
}

// Those that the sales file gives something for.
std::vector<Column> columnsFor(const CategoryStats& category, const ItemList& items,
                               const PlanoValues& choices)
{
    std::vector<Column> columns;
    const auto addTexts = [&](const char* head, std::string_view ItemStats::*text, bool isShown) {
        if (isShown)
            columns.push_back({head, [text](const TableLine& line) { return Str(line.item.*text); }});
    };
    const bool areProducts = &items == &category.products;
    const bool areOfAll = areProducts && category.name.empty();
    addTexts("Reference", &ItemStats::reference, areProducts && choices.salesReferenceColumn);
    addTexts("Brand", &ItemStats::brand, choices.salesBrandColumn);
    addTexts("Category", &ItemStats::category, areOfAll && choices.salesCategoryColumn);
    addTexts("Description", &ItemStats::description, areProducts && choices.salesDescriptionColumn);

    const Measure ranking = rankingMeasure(choices);
    if (choices.salesQuantityColumn)
        addFigures(columns, "Quantity", &ItemStats::quantity, formatQuantity, items, ranking);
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
    const int type = choices.analysisSubject;
    if (type != Products && type != Brands)
        return sheet.takeText();

    const ItemList& items = type == Products ? category.products : category.brands;
    const std::vector<Column> columns = columnsFor(category, items, choices);
    std::vector<WSCell> cells;
    for (const Column& column : columns)
        cells.emplace_back(column.head);
    sheet.addLine(cells);

    rankItems(items, choices.bestSellerShare);
    const Measure ranking = rankingMeasure(choices);
    double sum = 0;
    for (const ItemStats* const item : bestFirst(items, ranking)) {
        sum += ranking ? (item->*ranking).total : 0;
        cells.clear();
        for (const Column& column : columns)
            cells.push_back(column.cell({*item, sum}));
        sheet.addLine(cells);
    }
    return sheet.takeText();
}

Str writeSummary(const AssortmentStats& stats, float bestSellerShare)
{
    Str text = "Total\n" + summaryOf(stats.all, bestSellerShare);
    for (const CategoryStats& category : stats.categories)
        text += Str(category.name) + '\n' + summaryOf(category, bestSellerShare);
    return text;
}

} // namespace qorin
