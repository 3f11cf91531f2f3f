// Prints the reference of the command language anew: its guide as it is, and the tables from the classes.
//
//     statements_reference docs/statements.md
#include "api/command_class.h"
#include "api/command_classes.h"
#include "docs/guide.h"
#include "docs/property_facts.h"
#include "platform/desktop.h"

using namespace qorin;

namespace {

Str codeOf(const CommandEntry& entry) { return '`' + Str(entry.usage) + '`'; }

Str cell(std::string_view text) { return text.empty() ? " |" : Str(" ").append(text).append(" |"); }

void printProperties(const CommandClass& commands, AskedPlayer& player)
{
    std::string_view head = "\n| Property | Value | Range | Default | |\n|---|---|---|---|---|\n";
    for (const CommandWord& command : commands.getCommands()) {
        const CommandEntry& property = command.entry;
        if (property.type.empty() || property.isDeprecated)
            continue;
        const PropertyFacts facts = player.ask(commands, property);
        std::cout << head << '|' << cell(codeOf(property)) << cell(property.type) << cell(facts.range)
                  << cell(facts.defaultValue) << cell(property.sentence) << '\n';
        head = "";
    }
}

void printExplainedFunctions(const CommandClass& commands)
{
    std::string_view head = "\n| Function | |\n|---|---|\n";
    for (const CommandWord& command : commands.getCommands()) {
        const CommandEntry& function = command.entry;
        if (!function.type.empty() || function.isDeprecated || !*function.sentence)
            continue;
        std::cout << head << '|' << cell(codeOf(function)) << cell(function.sentence) << '\n';
        head = "";
    }
}

template <class Condition>
void printWords(std::string_view title, const CommandClass& commands, Condition belongs)
{
    std::string_view separator = title;
    for (const CommandWord& command : commands.getCommands())
        if (belongs(command.entry)) {
            std::cout << separator << codeOf(command.entry);
            separator = ", ";
        }
    if (separator != title)
        std::cout << '\n';
}

void printClass(const CommandClass& commands, AskedPlayer& player)
{
    std::cout << "\n## " << commands.getUsage() << '\n';
    printProperties(commands, player);
    printExplainedFunctions(commands);
    printWords("\nFunctions: ", commands, [](const CommandEntry& entry) {
        return entry.type.empty() && !entry.isDeprecated && !*entry.sentence;
    });
    printWords("\nDeprecated: ", commands, [](const CommandEntry& entry) { return entry.isDeprecated; });
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!joinDesktop())
        return 1;
    AskedPlayer player;
    if (argc != 2 || !printGuide(argv[1]))
        return 1;
    for (const CommandClass* const commands : commandClasses())
        printClass(*commands, player);
}
