#include "reports/sales_file.h"

#include "core/encoding.h"
#include "core/figure_reader.h"
#include "core/hash.h"
#include "core/tab_fields.h"
#include "plano/plano_prefs.h"

#include <algorithm>
#include <unordered_map>

namespace qorin {

namespace {

struct Sale {
    std::string_view reference, brand, category, description;
    std::optional<Vect3> size;
    double quantity = 0, value = 0;
};

enum RevenueSource { FromValue = 0, FromUnitPrice = 1 };

double readRevenue(std::string_view line, const PlanoValues& columns, const FigureReader& figures)
{
    const auto figure = [&](int column) { return figures.read(line, column); };
    switch (columns.analysisRevenueSource) {
    case FromValue:
        return figure(columns.salesRevenueColumn);
    case FromUnitPrice:
        return figure(columns.salesQuantityColumn) * figure(columns.salesUnitPriceColumn);
    default:
        return 0;
    }
}

// Nothing when the line says nothing about a product.
std::optional<Sale> readSale(std::string_view line, const PlanoValues& columns, const FigureReader& figures)
{
    const auto reference = tabField(line, columns.salesReferenceColumn),
               brand = tabField(line, columns.salesBrandColumn),
               category = tabField(line, columns.salesCategoryColumn),
               description = tabField(line, columns.salesDescriptionColumn),
               quantity = tabField(line, columns.salesQuantityColumn);
    std::optional<Vect3> size = readSize(
        line, {columns.salesDepthColumn, columns.salesWidthColumn, columns.salesHeightColumn}, figures);
    if (!reference && !brand && !category && !description && !quantity && !size)
        return std::nullopt;
    constexpr Range Lengths{1, 1e20f}; // nobody would see less
    if (size)
        size = clampEach(*size, Lengths);
    Sale sale{reference.value_or(""),
              brand.value_or(""),
              category.value_or(""),
              description.value_or(""),
              size,
              figures.read(line, columns.salesQuantityColumn),
              readRevenue(line, columns, figures)};
    if (sale.reference.empty())
        sale.reference = sale.description;
    return sale;
}

constexpr std::pair<int PlanoValues::*, std::string_view> FigureColumns[] = {
    {&PlanoValues::salesQuantityColumn, "quantity"},    {&PlanoValues::salesRevenueColumn, "revenue"},
    {&PlanoValues::salesUnitPriceColumn, "unit price"}, {&PlanoValues::salesWidthColumn, "width"},
    {&PlanoValues::salesHeightColumn, "height"},        {&PlanoValues::salesDepthColumn, "depth"}};

FigureReader readFigures(std::string_view file, const PlanoValues& choices)
{
    std::vector<int> columns;
    for (const auto& [column, name] : FigureColumns)
        columns.push_back(choices.*column);
    return {file, columns};
}

// Also when nothing stands in it but its name.
bool hasColumn(std::string_view table, int column)
{
    while (!table.empty())
        if (tabField(cutLine(table), column))
            return true;
    return false;
}

std::vector<Str> findMissing(const AssortmentStats& stats, const PlanoValues& choices,
                             const FigureReader& figures)
{
    std::vector<Str> missing;
    const auto require = [&](std::string_view name, int column, bool isFilled) {
        if (column && !(isFilled && hasColumn(*stats.file, column)))
            missing.push_back(Str(name) + " (column " + static_cast<char>('A' + column - 1) + ')');
    };
    const ItemList& products = stats.all.products;
    const bool areNamed = std::any_of(products.begin(), products.end(),
                                      [](const ItemStats* product) { return !product->reference.empty(); });
    require("reference", choices.salesReferenceColumn, areNamed);
    require("description", choices.salesDescriptionColumn, areNamed);
    require("brand", choices.salesBrandColumn, true);
    require("category", choices.salesCategoryColumn, true);
    for (const auto& [column, name] : FigureColumns)
        require(name, choices.*column, figures.hasFigures(choices.*column));
    return missing;
}

class SalesSums {
public:
    explicit SalesSums(Str file)
    {
        stats_.file = std::make_unique<const Str>(std::move(file));
        products_.reserve(countChar(*stats_.file, '\n'));
    }

    std::string_view getFile() const { return *stats_.file; }

    // Its texts stand in the file.
    void add(const Sale& sale)
    {
        CategoryStats* const category = sale.category.empty() ? nullptr : &categoryOf(sale);
        addTo(productOf(sale, category), sale);
        const Str brand = toUpperEverywhere(sale.brand);
        addTo(brandOf(sale, brand, stats_.all), sale);
        if (category)
            addTo(brandOf(sale, brand, *category), sale);
    }

    AssortmentStats take() { return std::move(stats_); }

private:
    struct BrandKey {
        const CategoryStats* category;
        Str brand; // in capitals
        bool operator==(const BrandKey&) const = default;
    };
    struct BrandHash {
        std::size_t operator()(const BrandKey& key) const { return hashTogether(key.category, key.brand); }
    };

    static void addTo(ItemStats& item, const Sale& sale)
    {
        item.quantity.total += sale.quantity;
        item.value.total += sale.value;
    }

    CategoryStats& categoryOf(const Sale& sale)
    {
        CategoryStats*& known = categories_[sale.category];
        if (!known) {
            known = &stats_.categories.emplace_back();
            known->name = sale.category;
        }
        return *known;
    }

    // Nobody knows whether two sales without a reference are of one product.
    ItemStats& productOf(const Sale& sale, CategoryStats* category)
    {
        ItemStats*& known = products_[toUpperEverywhere(sale.reference)];
        if (known && !sale.reference.empty())
            return *known;
        known = &stats_.items.emplace_back(
            ItemStats{sale.reference, sale.brand, sale.category, sale.description, sale.size});
        stats_.all.products.push_back(known);
        if (category)
            category->products.push_back(known);
        return *known;
    }

    ItemStats& brandOf(const Sale& sale, const Str& inCapitals, CategoryStats& category)
    {
        ItemStats*& known = brands_[{&category, inCapitals}];
        if (!known) {
            known = &stats_.items.emplace_back();
            known->brand = sale.brand;
            category.brands.push_back(known);
        }
        return *known;
    }

    AssortmentStats stats_;
    std::unordered_map<Str, ItemStats*> products_; // by reference in capitals
    std::unordered_map<std::string_view, CategoryStats*> categories_;
    std::unordered_map<BrandKey, ItemStats*, BrandHash> brands_;
};

} // namespace

std::string_view missingRevenueColumn(const PlanoValues& choices)
{
    if (choices.analysisRevenueSource == FromValue)
        return choices.salesRevenueColumn ? "" : "revenue";
    return !choices.salesQuantityColumn ? "quantity" : !choices.salesUnitPriceColumn ? "unit price" : "";
}

std::optional<Vect3> readSize(std::string_view line, const SizeColumns& columns, const FigureReader& figures)
{
    for (const int column : {columns.depth, columns.width, columns.height})
        if (!tabField(line, column))
            return std::nullopt;
    const auto length = [&](int column) { return static_cast<float>(figures.read(line, column)); };
    return Vect3{length(columns.depth), length(columns.width), length(columns.height)};
}

AssortmentStats readSalesFile(Str file, const PlanoValues& choices)
{
    SalesSums sums(std::move(file));
    std::string_view text = sums.getFile();
    const FigureReader figures = readFigures(text, choices);
    cutLine(text);
    while (!text.empty())
        if (const std::optional<Sale> sale = readSale(cutLine(text), choices, figures))
            sums.add(*sale);
    AssortmentStats stats = sums.take();
    stats.missing = findMissing(stats, choices, figures);
    return stats;
}

} // namespace qorin
