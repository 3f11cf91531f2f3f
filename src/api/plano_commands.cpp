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
        preference("BackPanelTopMargin", planoLength, &V::topHeight, "Above the highest shelf."),
        preference("BackPanelLRMargins", planoLength, &V::bayBackHorizMargins,
                   "How far the panel passes the shelves on each side."),
        preference("BayName", text, &V::bayName),
        preference("PegsDepth", planoLength, &V::pegsDepth),
        preference("BackPanelThickness", planoLength, &V::bayBackDepth),
        preference("LateralSidesThickness", planoLength, &V::lateralSidesThickness),
        preference("ShowcaseHeight", planoLength, &V::showcaseHeight),
        preference("ShowcaseFrontMargin", planoLength, &V::showcaseFrontMargin,
                   "How far the showcase passes the base."),
        preference("PriceListFile", text, &V::priceListFilename,
                   "A text with tabs between its columns, whose first line has their names."),
        preference("ReferenceColumn", planoColumn, &V::plReferenceColInd,
                   "Of the price list, as the next ones."),
        preference("WholesalePriceColumn", planoColumn, &V::plWholesalePriceColInd),
        preference("RetailPriceColumn", planoColumn, &V::plRetailPriceColInd),
        preference("QuantityColumn", planoColumn, &V::plQuantityColInd),
        preference("Currency", text, &V::priceListCurrency),
        preference("DisplayPerformanceMetrics", boolean, &V::displayPerformanceData),
        preference("AAReferenceColumn", planoColumn, &V::referenceColumnIndex,
                   "Of the sales file, as the next ones."),
        preference("AABrandColumn", planoColumn, &V::brandColumnIndex),
        preference("AACategoryColumn", planoColumn, &V::categoryColumnIndex),
        preference("AADescriptionColumn", planoColumn, &V::descriptionColumnIndex),
        preference("AAValueColumn", planoColumn, &V::valueColumnIndex),
        preference("AAQuantityColumn", planoColumn, &V::quantityColumnIndex),
        preference("AAUnitPriceColumn", planoColumn, &V::unitPriceColumnIndex),
        preference("AAWidthColumn", planoColumn, &V::widthColInd),
        preference("AAHeightColumn", planoColumn, &V::heightColInd),
        preference("AADepthColumn", planoColumn, &V::depthColInd),
        preference("AABestSellers", planoPercentage, &V::assortAnalysisBestSellers,
                   "How much of all that is sold the best sellers make up."),
        preference("CreatePlanogram", boolean, &V::assortAnalysisCreatePlanogram,
                   "Whether the analysis of sales puts the best sellers on the shelves."),
        preference("SaveAnalysisFile", boolean, &V::assortAnalysisSaveFile, "Whether it writes tables."),
        preference("SaveSummaryReport", boolean, &V::aaSaveSummaryReport,
                   "Whether it counts brands, products and best sellers."),
        preference("BrandsDefinitionFile", text, &V::aaBrandsConfig, "The colours of products."),
        preference("CategoriesDefinitionFile", text, &V::aaCategoriesConfig, "The sizes of products."),
        preference("AASourceType", integer, &V::assortmentAnalysisSourceType,
                   "0 takes the revenue from AAValueColumn, 1 is quantity times unit price."),
        preference("AAAggregateType", integer, &V::assortmentAnalysisAggregateType,
                   "What the tables are about: 0 for products, 1 for brands."),
        preference("AARanking", integer, &V::assortmentAnalysisRanking,
                   "The best ones have the greatest revenue with 0, the greatest quantity with 1."),
        preference("SchematicViewBaysStyle", integer, &V::schematicViewBaysStyle,
                   "1 puts a name in front of each bay."),
        preference("SchematicViewStyle", integer, &V::schematicViewStyle,
                   "0 shows products as boxes with their names, 1 puts labels on them."),
        preference("Font", text, &V::schematicViewFontName),
        preference("FontHeight", planoLength, &V::schematicViewFontSize),
        preference("FilenamesPattern", text, &V::filenamesPattern),
        preference("DefaultFolder", text, &V::defaultFolder),
        preference("InchUnit", boolean, &V::inchUnit, "Whether lengths are inches, and not centimetres."),
        function(
            "GetUserPreferences", [](Call& call) { return planogramOf(call).prefs.writePreferenceString(); },
            "All that the planner has chosen, for SetUserPreferences when the player starts again."),
        setter("SetUserPreferences preferences", setUserPreferences),
        getter("GetPicDims", as::pictureSize, [](Call& call) { return planogramOf(call).prefs->picDims; }),
        function("SetPicDims width,height", setPicDims, "Of the pictures that are saved."),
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
