// The class "Plano": files, the host's database, what the host keeps in the player, and how a planogram is
// seen.
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "core/base64.h"
#include "core/encoding.h"
#include "os/files.h"
#include "plano/alias_reference_update.h"
#include "plano/product_list.h"
#include "platform/cursor.h"
#include "platform/file_dialog.h"
#include "platform/fonts.h"
#include "platform/message_box.h"
#include "reports/plano_report.h"
#include "reports/project_stats.h"
#include "reports/report_page.h"
#include "workspace/player_settings.h"
#include "workspace/view_settings.h"

namespace qorin {

namespace {

constexpr std::size_t LargestFile = std::size_t{1} << 31;

Planogram& planogramOf(Call& call) { return *call.player.getPlanogram(); }

template <class Type, class T>
auto remember(const char* usage, const Type& type, T Planogram::*field, const char* sentence = "")
{
    return function(
        usage,
        [field, type = &type](Call& call) {
            if (const auto value = type->parse(call))
                planogramOf(call).*field = *value;
            return Str();
        },
        sentence);
}

void setTask(Call& call, int task)
{
    if (!planogramOf(call).hasProjects)
        planogramOf(call).task = task;
}

Str setUIParams(Call& call)
{
    Planogram& planogram = planogramOf(call);
    const std::optional<Str> text = as::text.parse(call);
    if (!text)
        return {};
    planogram.uiParams = *text;
    for (int& number : planogram.uiNumbers) {
        const bool isThere = !restOfStatement(call).empty() && expectComma(call);
        const std::optional<int> value = isThere ? as::integer.parse(call) : std::nullopt;
        if (!value)
            break;
        number = *value;
    }
    return {};
}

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

// Files that the user chooses. The host may have ended the mode meanwhile.

const FileDialog::Kind TabDelimited{"Tab-delimited text", "txt"};

auto chooseTextFile(const char* word, Str V::*field)
{
    return function(word, [field](Call& call) {
        const Str path = call.player.askForFile({"Open", {TabDelimited}, FileDialog::ExistingFile});
        if (Planogram* const planogram = call.player.getPlanogram(); planogram && !path.empty())
            planogram->prefs.set(field, path);
        return Str();
    });
}

Str selectDefaultFolder(Call& call)
{
    const Str folder = call.player.askForFile({"Select Folder", {}, FileDialog::Folder});
    if (Planogram* const planogram = call.player.getPlanogram(); planogram && !folder.empty())
        planogram->prefs.set(&V::defaultFolder, folder);
    return {};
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

// Sends a file to the host, in pieces that its database can take.
bool upload(IQorinApplication& player, const Str& path, const Str& name)
{
    constexpr std::size_t PieceSize = 60'000;
    const std::optional<Str> file = readWholeFile(player.resolvePath(path), LargestFile);
    if (!file || !queueGenCommand(player, "OpenFile", name))
        return false;
    for (std::size_t start = 0; start < file->size(); start += PieceSize) {
        const auto percentage = static_cast<std::int64_t>((200 * start / file->size() + 1) / 2);
        queueGenCommand(player, "WriteToFile", base64Encode(file->substr(start, PieceSize)),
                        "Uploading " + name + ' ' + intToText(percentage) + " %");
    }
    queueGenCommand(player, "CloseFile", {});
    return true;
}

// Calls `act` with the two texts of a statement.
template <class Act>
auto withTwoTexts(const char* usage, Act act, const char* sentence)
{
    return function(
        usage,
        [act](Call& call) {
            const std::optional<Str> first = as::text.parse(call);
            const std::optional<Str> second =
                first && expectComma(call) ? as::text.parse(call) : std::nullopt;
            return success(second && act(call.player, *first, *second));
        },
        sentence);
}

Str createDB(Call& call)
{
    const Str path =
        call.player.askForFile({"Open", {{"TAB separated values", "txt"}}, FileDialog::ExistingFile});
    if (path.empty())
        return {};
    const AutoWaitCursor cursor;
    const std::optional<Str> text = readWholeFile(path, LargestFile);
    if (!text) {
        call.report("Unreadable file", path);
        return {};
    }
    const ProductList list = readProductList(textFromFile(*text));
    for (const ProductInsertion& product : list.products)
        if (queueDBCommand(call.player, product.statement))
            queueGenCommand(call.player, "BuildProduct", product.reference);
    for (const int line : list.unreadLines)
        call.report("Incomplete product in line", intToText(line));
    return {};
}

Str takeQueryAnswer(Call& call)
{
    planogramOf(call).dialogues.takeAnswer(restOfStatement(call));
    return {};
}

Str acknowledge(Call& call)
{
    planogramOf(call).dbCommands.acknowledge();
    call.player.requestTick();
    return {};
}

Str ask(Call& call)
{
    std::string_view question = restOfStatement(call);
    const bool canCancel = flagArgument(cutAt(question, ','));
    switch (call.player.showMessageBox(
        {canCancel ? MessageBox::YesNoCancel : MessageBox::YesNo, "Gondolux", Str(question)})) {
    case Answer::Yes:
        return "1";
    case Answer::Cancel:
        return "2";
    default:
        return "0";
    }
}

Str getProjectStats(Call& call)
{
    const QorObject* const planogram = viewedObject(call);
    return planogram ? projectStatsText(*planogram) : Str();
}

Str getTurnover(Call& call)
{
    const QorObject* const planogram = viewedObject(call);
    if (!planogram)
        return {};
    const PlanoPrefs& prefs = planogramOf(call).prefs;
    const ProductsMarketData* const prices = prefs.productsMarketData(call.player.resolvePath({}));
    if (!prices)
        return ",,,,";
    const Turnover sums = computeTurnover(*planogram, *prices);
    const double profit = sums.retailValue - sums.wholesaleValue;
    Str answer;
    for (const double amount : {sums.turnover, sums.wholesaleValue, sums.retailValue, profit})
        answer += decimalsToText(amount, 2) + ' ' + prefs->priceListCurrency + ',';
    const double cost = sums.wholesaleValue + 1e-20; // what costs nothing brings a huge percentage
    return answer + formatPercent(static_cast<float>(profit) / static_cast<float>(cost));
}

Str savePlanoReport(Call& call)
{
    const Str path = askForReportFile(call.player);
    const Planogram* const planogram = call.player.getPlanogram();
    if (path.empty() || !planogram)
        return "0";
    const auto write = planogram->extendedSKU ? writeStoreUnitsTable : writeBrandTable;
    return success(saveReport(call.player, path, write(viewedObject(call))));
}

Str getFonts(Call&)
{
    Str names;
    for (const Str& family : fontFamilies())
        names.append(names.empty() ? "" : ",").append(family);
    return names;
}

Str toggleSchematicView(Call& call)
{
    bool& isSchematic = call.player.getView().getSettings().isSchematic;
    isSchematic = !isSchematic;
    return {};
}

Str toggleOrthographicView(Call& call)
{
    VisuParamsX& camera = shownIn(call);
    camera.setPerspective(!camera.hasPerspective());
    return {};
}

Str setAntiCollision(Call& call)
{
    if (const std::optional<bool> on = as::boolean.parse(call))
        call.player.getView().getSettings().antiCollision = *on;
    return {};
}

} // namespace

std::vector<CommandWord> planoFileWords()
{
    using P = Planogram;
    return commandsFor<Planogram>({
        remember("SetDBAdminEnabled 0 or 1", as::boolean, &P::isDBAdmin,
                 "Whether the menu of the right button has what changes the database."),
        remember("SetDevEnabled 0 or 1", as::boolean, &P::isDeveloper,
                 "Whether it has what is for the makers of planograms."),
        remember("SetProjectsMode 0 or 1", as::boolean, &P::hasProjects,
                 "While it is on, SetTask does nothing."),
        setter("SetSessionUsername text",
               [](Call& call, std::string_view text) { planogramOf(call).userName = text; }),
        function("GetTask", [](Call& call) { return intToText(planogramOf(call).task); }),
        function("SetTask integer",
                 [](Call& call) {
                     if (const std::optional<int> task = as::integer.parse(call))
                         setTask(call, *task);
                     return Str();
                 }),
        function("SetUIParams text,integer,integer", setUIParams),
        function(
            "GetStatusMsg", [](Call& call) { return planogramOf(call).dbCommands.getStatus(); },
            "What the host's database is told at the moment."),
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
            "GetUserPreferences", [](Call& call) { return planogramOf(call).prefs.writePreferenceString(); },
            "All that the planner has chosen, for SetUserPreferences when the player starts again."),
        setter("SetUserPreferences preferences", setUserPreferences),
        getter("GetPicDims", as::pictureSize, [](Call& call) { return planogramOf(call).prefs->picDims; }),
        function("SetPicDims width,height", setPicDims, "Of the pictures that are saved."),
        function(
            "SetForcedRemotePath 'path'", setForcedRemotePath,
            "Models are then looked for behind this path, which starts from the folder of the player, by "
            "their bare names. An empty one ends that."),
        function("SelectFile", selectFile, "Asks the user for a file, and answers its path."),
        chooseTextFile("SelectPriceList", &V::priceListFilename),
        chooseTextFile("SelectBrandsDefinitionFile", &V::aaBrandsConfig),
        chooseTextFile("SelectCategoriesDefinitionFile", &V::aaCategoriesConfig),
        function("SelectDefaultFolder", selectDefaultFolder),
        withTwoTexts("UploadFile 'file','name'", upload,
                     "Sends a file through the database to the host. GetStatusMsg tells how far it is."),
        withTwoTexts(
            "ZGenCommand 'name','arguments'",
            [](IQorinApplication& player, const Str& name, const Str& arguments) {
                return queueGenCommand(player, name, arguments);
            },
            "A line for the host's table ZGENCOMMANDS."),
        function("CreateDB", createDB, "Fills the product database from a list that the user chooses."),
        function(
            "UpdateAliasReferences",
            [](Call& call) {
                planogramOf(call).dialogues.start(DBDialogues::AliasUpdate,
                                                  std::make_unique<AliasReferenceUpdate>(call.player));
                return Str();
            },
            "Gives the codes in the host's table ALIAS the references of the products that they stand "
            "for."),
        function("DBQueryCommandOK answer", takeQueryAnswer, "Answers the event `ExecuteDBQueryCommand`."),
        function(
            "DBCommandOK", acknowledge,
            "Answers the event `ExecuteDBNonQueryCommandsUpdateMaster`. Only then does the next one come."),
        function("GetPendingDBCommands",
                 [](Call& call) { return formatCount(planogramOf(call).dbCommands.countWaiting()); }),
        function("QuestionBox 0 or 1,question", ask,
                 "1 for yes, 0 for no, and 2 for cancel where the 1 in front offers it."),
        function("GetProjectStats", getProjectStats,
                 "The references of all products on the planogram, with commas between them."),
        function("ComputeTurnover", getTurnover,
                 "What they are worth by the price list: turnover, wholesale value, retail value, and "
                 "profit, also as a percentage."),
        function("SaveReport", savePlanoReport,
                 "Asks the user for a file, and writes there what stands on which shelf. Answers 1 when it "
                 "is there."),
        function("GetFonts", getFonts),
        function("ToggleSchematicView", toggleSchematicView),
        function("ToggleOrthographicView", toggleOrthographicView),
        function("SetAntiCollision 0 or 1", setAntiCollision,
                 "Whether products give way while another one is still dragged."),
        function("Test", answerNothing),
    });
}

} // namespace qorin
