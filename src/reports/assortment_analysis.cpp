#include "reports/assortment_analysis.h"

#include "core/file_names.h"
#include "core/new_file_names.h"
#include "core/tab_fields.h"
#include "os/files.h"
#include "plano/placement_job.h"
#include "plano/planogram.h"
#include "platform/cursor.h"
#include "platform/file_dialog.h"
#include "reports/assortment_report.h"
#include "reports/best_seller_boxes.h"
#include "reports/replace_files.h"
#include "reports/report_page.h"
#include "reports/sales_file.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

std::optional<Str> readText(IQorinApplication& player, const Str& path)
{
    constexpr std::size_t LargestFile = std::size_t{1} << 31;
    std::optional<Str> text = readWholeFile(path, LargestFile);
    if (text)
        text = readSpreadsheet(*text);
    if (!text || text->empty())
        player.log("The file \"" + path + "\" cannot be read");
    return text;
}

// One table for all that was sold, and one for each category.
void saveTables(IQorinApplication& player, const AssortmentStats& stats, const PlanoValues& choices)
{
    const Str path = player.askForFile(
        {"Save Analysis As", {{"HTML", "html"}, {"Tab-delimited text", "txt"}}, FileDialog::NewFiles});
    if (path.empty())
        return;
    const Str base(stripExtension(path)), extension = path.substr(base.size());
    std::vector<const CategoryStats*> tables{&stats.all};
    std::vector<Str> paths{path};
    NewFileNames names;
    for (const CategoryStats& category : stats.categories) {
        tables.push_back(&category);
        paths.push_back(base + ' ' + names.make(category.name) + extension);
    }
    if (!mayReplaceFiles(player, paths))
        return;
    const auto form = hasExtension(path, "html") ? WSSheet::Html : WSSheet::TabDelimited;
    for (std::size_t i = 0; i < paths.size(); ++i)
        saveReport(player, paths[i], writeAnalysis(*tables[i], choices, form));
}

void saveSummary(IQorinApplication& player, const AssortmentStats& stats, const PlanoValues& choices)
{
    const Str path = player.askForFile({"Save Summary Report As", {{"Text", "txt"}}});
    if (!path.empty())
        saveReport(player, path, writeSummary(stats, choices.bestSellerShare));
}

constexpr std::string_view ProductNames = "references or descriptions";

bool namesProducts(const PlanoValues& choices)
{
    return choices.salesReferenceColumn || choices.salesDescriptionColumn;
}

Str adviceToChoose(std::string_view columns)
{
    return "Choose first which column has the " + Str(columns) + " of the products.";
}

// False when the user had to be told what is missing in the file, or in his choices.
bool isUsable(IQorinApplication& player, const AssortmentStats& stats, const PlanoValues& choices,
              const Str& path)
{
    Str fault;
    if (!stats.missing.empty()) {
        fault = "No line of \"" + Str(fileNameOf(path)) + "\" has this:\n";
        for (const Str& missing : stats.missing)
            fault += '\n' + missing;
        fault.append("\n\n").append(SpreadsheetAdvice);
    } else if (!namesProducts(choices) && !choices.salesBrandColumn &&
               (choices.analysisPlacesBestSellers || !choices.salesCategoryColumn))
        fault = adviceToChoose(ProductNames);
    if (!fault.empty())
        tellPlanner(player, fault);
    return fault.empty();
}

void placeBestSellers(IQorinApplication& player, const AssortmentStats& stats, const PlanoValues& choices)
{
    if (!player.getPlanogram())
        return;
    // The tables have been written with what there is, such as quantities or brands alone.
    const std::string_view columns = namesProducts(choices) ? missingRankingColumn(choices) : ProductNames;
    if (!columns.empty())
        return tellPlanner(player, adviceToChoose(columns));
    const auto readDefinitions = [&](const Str& path) {
        return path.empty() ? Str() : readText(player, player.resolvePath(path)).value_or("");
    };
    ProductBoxes boxes = makeProductBoxes(stats, choices, readDefinitions(choices.brandColorsFile),
                                          readDefinitions(choices.categorySizesFile));
    startPlacement(player, std::move(boxes));
}

} // namespace

void runAssortmentAnalysis(IQorinApplication& player)
{
    const Planogram* const planogram = player.getPlanogram();
    if (!planogram)
        return;
    const auto alive = player.hold();
    const PlanoValues choices = *planogram->prefs; // the host may change them while a dialog is open
    const Str path =
        player.askForFile({"Open File", {{"Tab-delimited text", "txt"}}, FileDialog::ExistingFile});
    const AutoWaitCursor cursor;
    std::optional<Str> sales = path.empty() ? std::nullopt : readText(player, path);
    if (!sales)
        return;
    const AssortmentStats stats = readSalesFile(std::move(*sales), choices);
    if (!isUsable(player, stats, choices, path))
        return;
    if (choices.analysisSavesTables)
        saveTables(player, stats, choices);
    if (choices.analysisSavesSummary)
        saveSummary(player, stats, choices);
    if (choices.analysisPlacesBestSellers)
        placeBestSellers(player, stats, choices);
}

} // namespace qorin
