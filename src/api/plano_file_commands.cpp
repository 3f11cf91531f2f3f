// The class "Plano": files that the user chooses, and reports.
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "os/files.h"
#include "platform/file_dialog.h"
#include "reports/plano_report.h"
#include "reports/project_stats.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

const FileDialog TextFile{"Open", {{"Tab-delimited text", "txt"}}, FileDialog::ExistingFile},
    Folder{"Select Folder", {}, FileDialog::Folder};

// One of the planner's choices. The host may end the mode while the dialog is open.
auto choosePath(const char* word, const FileDialog& dialog, Str V::*field)
{
    return function(word, [&dialog, field](Call& call) {
        const Str path = call.player.askForFile(dialog);
        if (Planogram* const planogram = call.player.getPlanogram(); planogram && !path.empty())
            planogram->prefs.set(field, path);
        return Str();
    });
}

Str selectFile(Call& call)
{
    const Str path = call.player.askForFile({"Select File", {}, FileDialog::ExistingFile});
    return canReadFile(path) ? path : Str();
}

Str setForcedRemotePath(Call& call)
{
    const std::optional<Str> path = as::text.parse(call);
    if (path)
        call.player.getSettings().forcedRemotePath =
            path->empty() ? Str() : call.player.resolvePath({}) + *path;
    return success(path.has_value());
}

Str getProjectStats(Call& call)
{
    const QorObject* const planogram = viewedObject(call);
    return planogram ? projectStatsText(*planogram) : Str();
}

// The answer has no room for it, and would be taken for that of all products.
void reportUnpriced(Call& call, const std::set<Str, LessIgnoringCase>& references)
{
    Str list;
    for (const Str& reference : references)
        list.append(list.empty() ? "" : ", ").append(reference);
    if (!list.empty())
        call.report("The price list lacks prices of these products: " + list);
}

Str getTurnover(Call& call)
{
    const QorObject* const planogram = viewedObject(call);
    if (!planogram)
        return {};
    const PlanoPrefs& prefs = planogramOf(call).prefs;
    const ProductsMarketData* const prices = prefs.productsMarketData(call.player.resolvePath({}));
    if (!prices && !prefs->priceListFilename.empty())
        call.report("No prices in the list", prefs->priceListFilename);
    if (prices)
        reportUnpriced(call, findUnpriced(*planogram, *prices));
    return turnoverText(*planogram, prices, prefs->priceListCurrency);
}

} // namespace

std::vector<CommandWord> planoFileWords()
{
    return commandsFor<Planogram>({
        function(
            "SetForcedRemotePath 'path'", setForcedRemotePath,
            "Models are then looked for behind this path, which starts from the folder of the player, by "
            "their bare names. An empty one ends that."),
        function("SelectFile", selectFile, "Asks the user for a file, and answers its path."),
        choosePath("SelectPriceList", TextFile, &V::priceListFilename),
        choosePath("SelectBrandsDefinitionFile", TextFile, &V::brandColorsFile),
        choosePath("SelectCategoriesDefinitionFile", TextFile, &V::categorySizesFile),
        choosePath("SelectDefaultFolder", Folder, &V::defaultFolder),
        function("GetProjectStats", getProjectStats,
                 "The references of all products on the planogram, with commas between them."),
        function(
            "ComputeTurnover", getTurnover,
            "What the planogram is worth by the price list: turnover, wholesale value, retail value, and "
            "profit, also as a percentage. What no column of the list tells is left out."),
        function(
            "SetExtendedSKU integer",
            [](Call& call) {
                const std::optional<int> value = as::integer.parse(call);
                if (value)
                    planogramOf(call).extendedSKU = *value;
                return success(value.has_value());
            },
            "Other than 0, SaveReport writes the units of three stores."),
        function(
            "SaveReport", [](Call& call) { return success(savePlanoReport(call.player)); },
            "Asks the user for a file, and writes there what stands on which shelf. Answers 1 when it "
            "is there."),
    });
}

} // namespace qorin
