// The class "Plano": the host's database.
#include "api/plano_values.h"
#include "core/file_names.h"
#include "core/tab_fields.h"
#include "plano/alias_reference_update.h"
#include "plano/database_files.h"
#include "plano/host_database.h"
#include "platform/file_dialog.h"

#include <algorithm>

namespace qorin {

namespace {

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
            return success(second && act(call, *first, *second));
        },
        sentence);
}

void reportUnread(Call& call, const std::vector<int>& unreadLines)
{
    constexpr std::size_t Named = 10; // some lists have none but such lines
    Str lines;
    for (std::size_t i = 0; i < std::min(unreadLines.size(), Named); ++i)
        lines += (i ? ", " : "") + intToText(unreadLines[i]);
    if (unreadLines.size() > Named)
        lines += " and " + intToText(static_cast<std::int64_t>(unreadLines.size() - Named)) + " more";
    if (!lines.empty())
        call.report(unreadLines.size() > 1 ? "Incomplete products in lines" : "Incomplete product in line",
                    lines);
}

Str createDB(Call& call)
{
    const Str path =
        call.player.askForFile({"Open", {{"TAB separated values", "txt"}}, FileDialog::ExistingFile});
    if (path.empty())
        return {};
    const std::optional<ProductList> list = uploadProducts(call.player, path);
    if (!list) {
        call.report("Unreadable file", path);
        tellPlanner(call.player, "The file \"" + path + "\" cannot be read");
        return {};
    }
    reportUnread(call, list->unreadLines);
    if (list->products.empty())
        tellPlanner(call.player, Str("No line of \"")
                                     .append(fileNameOf(path))
                                     .append("\" has all that a product needs:\n\n")
                                     .append(NeededColumns)
                                     .append("\n\n")
                                     .append(SpreadsheetAdvice));
    return {};
}

Str takeQueryAnswer(Call& call)
{
    call.player.getDatabase().dialogues.takeAnswer(restOfStatement(call));
    return {};
}

Str acknowledge(Call& call)
{
    call.player.getDatabase().commands.acknowledge();
    call.player.requestTick();
    return {};
}

// A host may have left its planograms before its database is done.
template <class Entry>
Entry atAnyTime(Entry answer)
{
    answer.entry.isAlwaysThere = true;
    return answer;
}

} // namespace

std::vector<CommandWord> planoDatabaseWords()
{
    return commandsFor<Planogram>({
        withTwoTexts(
            "UploadFile 'file','name'",
            [](Call& call, const Str& file, const Str& name) {
                const Str folder = call.player.resolvePath({});
                return uploadFile(call.player, nameToKeep(call, file, folder), name);
            },
            "Sends a file through the database to the host. GetStatusMsg tells how far it is."),
        withTwoTexts(
            "ZGenCommand 'name','arguments'",
            [](Call& call, const Str& name, const Str& arguments) {
                return queueGenCommand(call.player, name, arguments);
            },
            "A line for the host's table ZGENCOMMANDS."),
        function("CreateDB", createDB, "Fills the product database from a list that the user chooses."),
        function(
            "UpdateAliasReferences",
            [](Call& call) {
                startAliasReferenceUpdate(call.player);
                return Str();
            },
            "Gives the codes in the host's table ALIAS the references of the products that they stand "
            "for."),
        atAnyTime(function("DBQueryCommandOK answer", takeQueryAnswer,
                           "Answers the event `ExecuteDBQueryCommand`.")),
        atAnyTime(
            function("DBCommandOK", acknowledge,
                     "Answers the event `ExecuteDBNonQueryCommandsUpdateMaster`. Only then does the next "
                     "one come.")),
        function("GetPendingDBCommands",
                 [](Call& call) { return formatCount(call.player.getDatabase().commands.countWaiting()); }),
        function(
            "GetStatusMsg", [](Call& call) { return call.player.getDatabase().commands.getStatus(); },
            "What the host's database is told at the moment."),
    });
}

} // namespace qorin
