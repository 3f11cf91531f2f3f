// The class "Plano", which hosts know only in planogram mode: what the planner has chosen. All else has files
// of its own.
#include "api/command_classes.h"
#include "api/plano_values.h"
#include "platform/fonts.h"

namespace qorin {

namespace {

Str setPicDims(Call& call)
{
    if (const std::optional<PictureSize> size = as::pictureSize.parse(call))
        planogramOf(call).prefs.setPicDims(*size);
    return {};
}

void setUserPreferences(Call& call, std::string_view text)
{
    if (!planogramOf(call).prefs.readPreferenceString(text))
        call.report("Malformed preferences");
}

Str getFonts(Call&)
{
    Str names;
    for (const Str& family : fontFamilies())
        names.append(names.empty() ? "" : ",").append(family);
    return names;
}

} // namespace

Str formatColor(Color24 color)
{
    return "rgb(" + intToText(color.red) + ',' + intToText(color.green) + ',' + intToText(color.blue) + ')';
}

std::vector<CommandWord> idleAtTimes(std::vector<CommandWord> words, std::string_view (*whyIdle)(Call&))
{
    for (CommandWord& word : words)
        word.whyIdle = whyIdle;
    return words;
}

std::vector<CommandWord> planoPreferenceWords()
{
    using as::boolean, as::integer, as::planoColumn, as::planoLength, as::planoPercentage, as::text;
    return commandsFor<Planogram>({
        preference("BaseHeight", planoLength, &V::baseHeight),
        preference("BaseDepth", planoLength, &V::baseDepth),
        preference("BackPanelTopMargin", planoLength, &V::topHeight,
                   "How far the back panel reaches above the highest shelf."),
        preference("BackPanelLRMargins", planoLength, &V::bayBackHorizMargins,
                   "How far the panel passes the shelves on each side."),
        preference("BayName", text, &V::bayName),
        preference("PegsDepth", planoLength, &V::pegsDepth),
        preference("BackPanelThickness", planoLength, &V::bayBackDepth),
        preference("LateralSidesThickness", planoLength, &V::lateralSidesThickness),
        preference("ShowcaseHeight", planoLength, &V::showcaseHeight),
        preference("ShowcaseFrontMargin", planoLength, &V::showcaseFrontMargin,
                   "How far the showcase passes the base."),
        fileChoice("PriceListFile", &V::priceListFilename,
                   "A text with tabs between its columns, whose first line has their names."),
        preference("ReferenceColumn", planoColumn, &V::priceListReferenceColumn,
                   "The column of the price list with the references of the products."),
        preference("WholesalePriceColumn", planoColumn, &V::priceListWholesalePriceColumn,
                   "The column of the price list with what a piece costs the shop."),
        preference("RetailPriceColumn", planoColumn, &V::priceListRetailPriceColumn,
                   "The column of the price list with what a customer pays for it."),
        preference("QuantityColumn", planoColumn, &V::priceListQuantityColumn,
                   "The column of the price list with how many pieces are sold."),
        preference("Currency", text, &V::priceListCurrency),
        preference("DisplayPerformanceMetrics", boolean, &V::displayPerformanceData),
        preference("AAReferenceColumn", planoColumn, &V::salesReferenceColumn,
                   "The column of the sales file with the references of the products."),
        preference("AABrandColumn", planoColumn, &V::salesBrandColumn,
                   "The column of the sales file with the brands."),
        preference("AACategoryColumn", planoColumn, &V::salesCategoryColumn,
                   "The column of the sales file with the categories."),
        preference("AADescriptionColumn", planoColumn, &V::salesDescriptionColumn,
                   "The column of the sales file with the names of the products."),
        preference("AAValueColumn", planoColumn, &V::salesRevenueColumn,
                   "The column of the sales file with the revenue."),
        preference("AAQuantityColumn", planoColumn, &V::salesQuantityColumn,
                   "The column of the sales file with how many pieces were sold."),
        preference("AAUnitPriceColumn", planoColumn, &V::salesUnitPriceColumn,
                   "The column of the sales file with the price of a piece."),
        preference("AAWidthColumn", planoColumn, &V::salesWidthColumn,
                   "The column of the sales file with how wide the products are."),
        preference("AAHeightColumn", planoColumn, &V::salesHeightColumn,
                   "The column of the sales file with how high the products are."),
        preference("AADepthColumn", planoColumn, &V::salesDepthColumn,
                   "The column of the sales file with how deep the products are."),
        preference("AABestSellers", planoPercentage, &V::bestSellerShare,
                   "How much of all that is sold the best sellers make up."),
        preference("CreatePlanogram", boolean, &V::analysisPlacesBestSellers,
                   "Whether the analysis of sales puts the best sellers on the shelves."),
        preference("SaveAnalysisFile", boolean, &V::analysisSavesTables,
                   "Whether the analysis of sales writes tables."),
        preference(
            "SaveSummaryReport", boolean, &V::analysisSavesSummary,
            "Whether the analysis of sales writes how many brands, products and best sellers there are."),
        fileChoice("BrandsDefinitionFile", &V::brandColorsFile, "The colours of products."),
        fileChoice("CategoriesDefinitionFile", &V::categorySizesFile, "The sizes of products."),
        preference("AASourceType", integer, &V::analysisRevenueSource,
                   "0 takes the revenue from AAValueColumn, 1 is quantity times unit price."),
        preference("AAAggregateType", integer, &V::analysisSubject,
                   "What the tables are about: 0 for products, 1 for brands."),
        preference("AARanking", integer, &V::analysisRanking,
                   "The best ones have the greatest revenue with 0, the greatest quantity with 1."),
        preference("SchematicViewBaysStyle", integer, &V::schematicViewBaysStyle,
                   "1 puts a name in front of each bay."),
        preference("SchematicViewStyle", integer, &V::schematicViewStyle,
                   "0 shows products as boxes with their names, 1 puts labels on them."),
        preference("Font", text, &V::schematicViewFontName),
        preference("FontHeight", planoLength, &V::schematicViewFontSize),
        preference("FilenamesPattern", text, &V::projectNamePattern),
        preference("DefaultFolder", text, &V::defaultFolder),
        preference("InchUnit", boolean, &V::inchUnit, "Whether lengths are inches, and not centimetres."),
        function(
            "GetUserPreferences", [](Call& call) { return planogramOf(call).prefs.writePreferenceString(); },
            "All that the planner has chosen, for SetUserPreferences when the player starts again."),
        setter("SetUserPreferences preferences", setUserPreferences),
        getter("GetPicDims", as::pictureSize, [](Call& call) { return planogramOf(call).prefs->picDims; }),
        function("SetPicDims width,height", setPicDims,
                 "How large the pictures are that the menu of the right button saves."),
        function("GetFonts", getFonts),
    });
}

const CommandClass& planoCommands()
{
    static const CommandClass commands =
        ClassCommands<Planogram>(
            "Plano", [](Call& call) { return call.player.getPlanogram(); }, {},
            [] {
                std::vector<CommandWord> words;
                for (const auto& part :
                     {planoBayWords(), planoShelfWords(), planoProductWords(), planoPreferenceWords(),
                      planoFileWords(), planoPanelWords(), planoDatabaseWords()})
                    words.insert(words.end(), part.begin(), part.end());
                return words;
            }())
            .existsWhen([](Call& call) { return call.player.getPlanogram() != nullptr; })
            .ignoringUnknownWords();
    return commands;
}

} // namespace qorin
