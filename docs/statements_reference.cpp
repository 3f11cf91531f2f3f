// Prints the reference of the command language, which docs/statements.md is.
#include "api/command_classes.h"
#include "api/commands.h"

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

template <class Condition>
void printFunctions(std::string_view title, const std::vector<CommandEntry>& entries, Condition belongs)
{
    std::string_view separator = title;
    for (const CommandEntry& entry : entries)
        if (belongs(entry)) {
            std::cout << separator << '`' << entry.word << (entry.arguments.empty() ? "" : " ")
                      << entry.arguments << '`';
            separator = ", ";
        }
    if (separator != title)
        std::cout << '\n';
}

void printClass(const CommandClass& commands)
{
    const std::vector<CommandEntry> entries = commands.getEntries();
    std::cout << "\n## " << commands.getUsage() << '\n';

    std::string_view head = "\n| Property | Value |\n|---|---|\n";
    for (const CommandEntry& entry : entries)
        if (!entry.value.empty() && !entry.isDeprecated) {
            std::cout << head << "| `" << entry.word << "` | " << entry.value << " |\n";
            head = "";
        }
    printFunctions("\nFunctions: ", entries,
                   [](const CommandEntry& entry) { return entry.value.empty() && !entry.isDeprecated; });
    printFunctions("\nDeprecated: ", entries, [](const CommandEntry& entry) { return entry.isDeprecated; });
}

} // namespace

int main()
{
    std::cout << Introduction;
    for (const CommandClass* commands : commandClasses())
        printClass(*commands);
}
