#include "reports/best_seller_boxes.h"

#include "core/encoding.h"
#include "core/figure_reader.h"
#include "core/numbers.h"
#include "core/tab_fields.h"
#include "core/units.h"
#include "plano/plano_prefs.h"
#include "reports/sales_file.h"

#include <algorithm>
#include <unordered_map>

namespace qorin {

namespace {

// What a text says of brands or categories, by their names in capitals. Of several lines with one name, the
// first counts.
template <class Value>
using Definitions = std::unordered_map<Str, Value>;

template <class Read>
auto readDefinitions(std::string_view text, Read read)
{
    Definitions<typename decltype(read(text))::value_type> definitions;
    cutLine(text);
    while (!text.empty()) {
        const std::string_view line = cutLine(text);
        const auto name = tabField(line, 1);
        if (const auto value = read(line); name && value)
            definitions.try_emplace(toUpperEverywhere(*name), *value);
    }
    return definitions;
}

template <class Value>
Value find(const Definitions<Value>& definitions, std::string_view name, const Value& otherwise)
{
    const auto found = definitions.find(toUpperEverywhere(name));
    return found == definitions.end() ? otherwise : found->second;
}

std::optional<Color24> readColor(std::string_view line)
{
    const auto field = tabField(line, 2);
    if (!field)
        return std::nullopt;
    Str digits(*field);
    removeChar(digits, ' ');
    std::string_view rest(digits);
    const auto cutByte = [&] { // 256 begins anew
        const int value = roundHalfUp(textToFloat(cutNumber(rest)));
        cutAt(rest, ',');
        return static_cast<std::uint8_t>(value);
    };
    const std::uint8_t red = cutByte(), green = cutByte(), blue = cutByte();
    return Color24::rgb(red, green, blue);
}

// By category.
Definitions<Vect3> readSizes(std::string_view text)
{
    constexpr SizeColumns Columns{.depth = 4, .width = 2, .height = 3};
    const FigureReader figures(text, {Columns.depth, Columns.width, Columns.height});
    return readDefinitions(text, [&](std::string_view line) {
        const std::optional<Vect3> size = readSize(line, Columns, figures);
        // Nobody would see a product without an extent.
        return size && std::min({size->x, size->y, size->z}) > 0 ? size : std::nullopt;
    });
}

} // namespace

ProductBoxes makeProductBoxes(const AssortmentStats& stats, const PlanoValues& choices,
                              std::string_view brandColors, std::string_view categorySizes)
{
    const auto colors = readDefinitions(brandColors, readColor);
    const auto sizes = readSizes(categorySizes);
    const Measure ranking = rankingMeasure(choices);
    rankItems(stats.all.products, choices.bestSellerShare);
    ProductBoxes boxes;
    for (const ItemStats* const item : bestFirst(stats.all.products, ranking)) {
        if (ranking && !(item->*ranking).isBestSeller)
            break;
        const Vect3 size = item->size ? *item->size : find(sizes, item->category, {10, 10, 10});
        boxes.push_back(
            {.texts = {Str(item->reference), Str(item->brand), Str(item->category), Str(item->description)},
             .size = size * Millimetres,
             .color = find(colors, item->brand, Color24::rgb(255, 255, 255)),
             .fromDatabase = choices.salesReferenceColumn != 0});
    }
    return boxes;
}

} // namespace qorin
