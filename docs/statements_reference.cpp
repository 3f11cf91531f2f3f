// Prints the reference of the command language, which docs/statements.md is.
#include "api/command_class.h"
#include "api/command_classes.h"
#include "docs/property_facts.h"
#include "platform/desktop.h"

#include <iostream>

using namespace qorin;

namespace {

constexpr std::string_view Introduction = R"(# Statements

A host talks to its player in statements of one line: a class, perhaps an element of it, and a property or a
function with its arguments.

    Material New
    Material[0] Name 'Oak'
    Material['Oak'] Roughness 20

- An element is told by its index, which counts from 0, or by its name in single quotes. Without either, the
  statement means the current element.
- A property answers the value that it has, and takes on another one when a value follows. Values beyond its
  limits end at the limit.
- A function answers `1` when it has done what it says and `0` when it has not, or the index of an element. No
  element is `null`, as an argument too.
- Two single quotes in a text stand for one: `'It''s'`.
- Words are written exactly as here. A statement with a fault answers an empty text, `0` or `null`, and is
  explained in the error log.

The classes that have a list of elements share these functions:

| Function | |
|---|---|
| `New`, `Copy` | Adds an element to the end of the list, a new one or a copy, and answers its index. |
| `Delete` | Deletes the element unless something uses it. |
| `DeleteAllUnused` | Deletes all elements that nothing uses. |
| `Simplify` | Makes one element of those that are equal. |
| `GetCount` | How many elements there are. |
| `GetCurrent`, `SetCurrent` | The element that a statement means when it names none. |
| `GetVersion`, `GetListVersion` | A number that is another one after every change of the element or of the list. |
)";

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

int main()
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!joinDesktop())
        return 1;
    AskedPlayer player;
    std::cout << Introduction;
    for (const CommandClass* const commands : commandClasses())
        printClass(*commands, player);
}
