#include "plano/plano_prefs.h"

#include "core/base64.h"
#include "core/color24.h"
#include "core/file_names.h"
#include "core/numbers.h"
#include "core/property_map.h"
#include "core/tab_fields.h"
#include "core/units.h"
#include "core/value_text.h"
#include "os/files.h"

#include <algorithm>

namespace qorin {

namespace {

using V = PlanoValues;

// Columns of one file, which are all different.
enum class Group { None, SalesFile, PriceList };

struct Preference {
    std::string_view key;
    std::variant<int V::*, float V::*, bool V::*, Str V::*, Vect3 V::*> field;
    Range range = {}; // anything when it is empty
    Group group = Group::None;
    bool isPlain = false; // a text that is not written in Base64
};

constexpr Range Lengths{0.1f, 500}, Depths{10, 500}, Margins{-100, 100}, Thicknesses{0.01f, 100},
    Columns{0, 26};

constexpr Preference salesColumn(std::string_view key, int V::*field)
{
    return {key, field, Columns, Group::SalesFile};
}
constexpr Preference priceColumn(std::string_view key, int V::*field)
{
    return {key, field, Columns, Group::PriceList};
}

// In the order of the preference text, behind the size of pictures.
constexpr Preference Preferences[] = {
    {"schematicViewFontName", &V::schematicViewFontName, {}, Group::None, true},
    {"schematicViewStyle", &V::schematicViewStyle},
    {"schematicViewBaysStyle", &V::schematicViewBaysStyle},
    {"schematicViewFontSize", &V::schematicViewFontSize, {0.1f, 10}},
    {"bayWidth", &V::bayWidth, Depths},
    {"bayDepth", &V::bayDepth, Depths},
    {"productsFrontMargin", &V::productsFrontMargin, {-100, 500}},
    {"baseHeight", &V::baseHeight, Lengths},
    {"topHeight", &V::topHeight, {0, 500}},
    {"shelfHeight", &V::shelfHeight, {0.1f, 100}},
    {"deltaShelfHeight", &V::deltaShelfHeight, {1, 500}},
    {"baseDepth", &V::baseDepth, Depths},
    {"pegsDepth", &V::pegsDepth, Thicknesses},
    {"showcaseHeight", &V::showcaseHeight, Lengths},
    {"showcaseFrontMargin", &V::showcaseFrontMargin, Margins},
    {"bayBackDepth", &V::bayBackDepth, Thicknesses},
    {"bayBackHorizMargins", &V::bayBackHorizMargins, Margins},
    {"lateralSidesThickness", &V::lateralSidesThickness, Thicknesses},
    {"nrOfShelves", &V::nrOfShelves, {1, 10}},
    {"bayCol", &V::bayCol},
    {"shelvesCol", &V::shelvesCol},
    {"transparentShelves", &V::transparentShelves},
    {"backPanel", &V::backPanel},
    {"base", &V::base},
    {"lateralSides", &V::lateralSides},
    {"showcase", &V::showcase},
    {"inchUnit", &V::inchUnit},
    salesColumn("referenceColumnIndex", &V::salesReferenceColumn),
    salesColumn("brandColumnIndex", &V::salesBrandColumn),
    salesColumn("categoryColumnIndex", &V::salesCategoryColumn),
    salesColumn("descriptionColumnIndex", &V::salesDescriptionColumn),
    salesColumn("valueColumnIndex", &V::salesRevenueColumn),
    salesColumn("quantityColumnIndex", &V::salesQuantityColumn),
    salesColumn("unitPriceColumnIndex", &V::salesUnitPriceColumn),
    salesColumn("widthColInd", &V::salesWidthColumn),
    salesColumn("heightColInd", &V::salesHeightColumn),
    salesColumn("depthColInd", &V::salesDepthColumn),
    priceColumn("plReferenceColInd", &V::priceListReferenceColumn),
    priceColumn("plWholesalePriceColInd", &V::priceListWholesalePriceColumn),
    priceColumn("plRetailPriceColInd", &V::priceListRetailPriceColumn),
    priceColumn("plQuantityColInd", &V::priceListQuantityColumn),
    {"assortmentAnalysisSourceType", &V::analysisRevenueSource},
    {"assortmentAnalysisAggregateType", &V::analysisSubject},
    {"assortmentAnalysisRanking", &V::analysisRanking},
    {"assortAnalysisCreatePlanogram", &V::analysisPlacesBestSellers},
    {"assortAnalysisSaveFile", &V::analysisSavesTables},
    {"aaSaveSummaryReport", &V::analysisSavesSummary},
    {"displayPerformanceData", &V::displayPerformanceData},
    {"assortAnalysisBestSellers", &V::bestSellerShare, {0, 1}},
    {"aaBrandsConfig", &V::brandColorsFile},
    {"aaCategoriesConfig", &V::categorySizesFile},
    {"priceListFilename", &V::priceListFilename},
    {"priceListCurrency", &V::priceListCurrency},
    {"bayName", &V::bayName},
    {"filenamesPattern", &V::projectNamePattern},
    {"defaultFolder", &V::defaultFolder},
};

template <class T>
const Preference& preferenceOf(T V::*field)
{
    return *std::find_if(std::begin(Preferences), std::end(Preferences), [&](const Preference& preference) {
        const auto* const own = std::get_if<T V::*>(&preference.field);
        return own && *own == field;
    });
}

template <class T>
T clamped(const T& value, Range range)
{
    if (range.low == range.high)
        return value;
    if constexpr (std::is_same_v<T, float>)
        return range.clamp(value);
    else if constexpr (std::is_same_v<T, int>)
        return std::clamp(value, static_cast<int>(range.low), static_cast<int>(range.high));
    else
        return value;
}

// The values as the text has them.

Str toText(int value, const Preference&) { return intToText(value); }
Str toText(float value, const Preference&) { return floatToText(value); }
Str toText(bool value, const Preference&) { return boolToText(value); }
Str toText(const Str& value, const Preference& preference)
{
    return preference.isPlain ? toPropertyValue(value) : base64Encode(value);
}
Str toText(const Vect3& rgb, const Preference&)
{
    return intToHexText(Color24::fromFloats(rgb).toColorRef());
}

int parse(const Str& text, const Preference&, int) { return textToInt(text); }
float parse(const Str& text, const Preference&, float) { return textToFloat(text); }
bool parse(const Str& text, const Preference&, bool) { return textToBool(text); }
std::optional<Str> parse(const Str& text, const Preference& preference, const Str&)
{
    return preference.isPlain ? text : base64Decode(text);
}
Vect3 parse(const Str& text, const Preference&, const Vect3&)
{
    return Color24::fromColorRef(hexTextToInt(text)).toFloats();
}

} // namespace

template <class T>
void PlanoPrefs::set(T PlanoValues::*field, const std::type_identity_t<T>& value)
{
    const Preference& preference = preferenceOf(field);
    T allowed = clamped(value, preference.range);
    if (preference.key == "priceListFilename") // named again, it may have other prices by now
        marketData_.reset();
    if (values_.*field == allowed)
        return;
    if constexpr (std::is_same_v<T, int>)
        if (preference.group != Group::None)
            for (const Preference& other : Preferences)
                if (other.group == preference.group && values_.*std::get<int V::*>(other.field) == allowed)
                    values_.*std::get<int V::*>(other.field) = 0;
    values_.*field = std::move(allowed);
    if (preference.group == Group::PriceList)
        marketData_.reset();
    ++version_;
}

template void PlanoPrefs::set(int V::*, const int&);
template void PlanoPrefs::set(float V::*, const float&);
template void PlanoPrefs::set(bool V::*, const bool&);
template void PlanoPrefs::set(Str V::*, const Str&);
template void PlanoPrefs::set(Vect3 V::*, const Vect3&);

void PlanoPrefs::setPicDims(PictureSize size)
{
    constexpr int MostPixels = 100'000'000;
    size = {std::clamp(size.width, 1, 30000), std::clamp(size.height, 1, 30000)};
    if (size.pixels() > MostPixels)
        (size.width > size.height ? size.height : size.width) =
            MostPixels / std::max(size.width, size.height);
    if (size == values_.picDims)
        return;
    values_.picDims = size;
    ++version_;
}

void PlanoPrefs::setBayTotalWidth(float width)
{
    if (values_.backPanel)
        width -= std::max(0.0f, 2 * values_.bayBackHorizMargins);
    if (values_.lateralSides)
        width -= 2 * values_.lateralSidesThickness;
    set(&V::bayWidth, width);
}

void PlanoPrefs::setBayTotalHeight(float height)
{
    const float top = values_.backPanel ? values_.topHeight : 0;
    const auto count = static_cast<float>(values_.nrOfShelves);
    const float lowest = values_.base ? values_.baseHeight : values_.shelfHeight;
    if (count > 1)
        set(&V::deltaShelfHeight, (height - lowest - top) / (count - 1) - values_.shelfHeight);
    else if (values_.backPanel)
        set(&V::topHeight, height - lowest);
}

BayDesign PlanoPrefs::getBayDesign() const
{
    BayDesign design;
    constexpr std::pair<float BayDesign::*, float V::*> Measures[] = {
        {&BayDesign::bayWidth, &V::bayWidth},
        {&BayDesign::bayDepth, &V::bayDepth},
        {&BayDesign::productsFrontMargin, &V::productsFrontMargin},
        {&BayDesign::baseHeight, &V::baseHeight},
        {&BayDesign::baseDepth, &V::baseDepth},
        {&BayDesign::topHeight, &V::topHeight},
        {&BayDesign::shelfHeight, &V::shelfHeight},
        {&BayDesign::deltaShelfHeight, &V::deltaShelfHeight},
        {&BayDesign::pegsDepth, &V::pegsDepth},
        {&BayDesign::bayBackDepth, &V::bayBackDepth},
        {&BayDesign::bayBackHorizMargins, &V::bayBackHorizMargins},
        {&BayDesign::lateralSidesThickness, &V::lateralSidesThickness},
        {&BayDesign::showcaseHeight, &V::showcaseHeight},
        {&BayDesign::showcaseFrontMargin, &V::showcaseFrontMargin}};
    for (const auto& [length, value] : Measures)
        design.*length = values_.*value * Millimetres;
    design.nrOfShelves = values_.nrOfShelves;
    design.bayCol = values_.bayCol;
    design.shelvesCol = values_.shelvesCol;
    design.transparentShelves = values_.transparentShelves;
    design.base = values_.base;
    design.backPanel = values_.backPanel;
    design.lateralSides = values_.lateralSides;
    design.showcase = values_.showcase;
    design.bayName = values_.bayName;
    return design;
}

Str PlanoPrefs::writePreferenceString() const
{
    Str text =
        "picDimsW=" + intToText(values_.picDims.width) + ",picDimsH=" + intToText(values_.picDims.height);
    for (const Preference& preference : Preferences) {
        text.append(",").append(preference.key).append("=");
        std::visit([&](auto field) { text += toText(values_.*field, preference); }, preference.field);
    }
    return text;
}

bool PlanoPrefs::readPreferenceString(std::string_view text)
{
    const PropertyMap properties(text);
    PlanoPrefs changed = *this;
    for (const Preference& preference : Preferences) {
        const Str value = properties.get(preference.key);
        const auto take = [&](auto field) {
            const std::optional parsed = parse(value, preference, values_.*field);
            if (parsed)
                changed.set(field, *parsed);
            return parsed.has_value();
        };
        if (!value.empty() && !std::visit(take, preference.field))
            return false;
    }
    const auto side = [&](std::string_view key, int now) {
        const Str value = properties.get(key);
        return value.empty() ? now : static_cast<std::int16_t>(textToInt(value));
    };
    changed.setPicDims({side("picDimsW", values_.picDims.width), side("picDimsH", values_.picDims.height)});
    *this = std::move(changed);
    return true;
}

const ProductsMarketData* PlanoPrefs::productsMarketData(std::string_view folder) const
{
    if (!marketData_) {
        constexpr std::size_t LargestList = std::size_t{1} << 30;
        const auto list = readWholeFile(resolveStoredPath(values_.priceListFilename, folder), LargestList);
        marketData_.emplace(readSpreadsheet(list.value_or("")),
                            ProductsMarketData::Columns{
                                values_.priceListReferenceColumn, values_.priceListWholesalePriceColumn,
                                values_.priceListRetailPriceColumn, values_.priceListQuantityColumn});
    }
    return marketData_->isEmpty() ? nullptr : &*marketData_;
}

} // namespace qorin
