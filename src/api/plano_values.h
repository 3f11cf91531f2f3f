// How statements of the class "Plano" read and answer a planner's choices.
#pragma once

#include "api/commands.h"
#include "core/units.h"
#include "plano/planogram.h"

namespace qorin {

using V = PlanoValues;

// While the class exists.
inline Planogram& planogramOf(Call& call) { return *call.player.getPlanogram(); }

namespace as {

// What `read` makes of a text.
template <class Read>
auto readText(Call& call, Read read)
{
    const std::optional<Str> value = text.parse(call);
    return value ? std::optional(read(*value)) : std::nullopt;
}

// Centimetres; in statements inches, when the planner wants these.
struct PlanoLength {
    using Value = float;
    std::string_view name = "'length'";
    static bool isInches(Call& call) { return planogramOf(call).prefs->inchUnit; }
    std::optional<float> parse(Call& call) const
    {
        return readText(call, [&](const Str& length) { return parseUnitLength(length, isInches(call)); });
    }
    Str format(Call& call, float length) const { return formatUnitLength(length, isInches(call)); }
};
inline constexpr PlanoLength planoLength;

// Of a text from a spreadsheet: A to Z, or "-" for none.
struct PlanoColumn {
    using Value = int;
    std::string_view name = "'column'";
    std::optional<int> parse(Call& call) const { return readText(call, columnLetterIndex); }
    Str format(int column) const { return Str(1, column == 0 ? '-' : static_cast<char>('A' + column - 1)); }
};
inline constexpr PlanoColumn planoColumn;

struct PlanoPercentage {
    using Value = float;
    std::string_view name = "'percentage'";
    std::optional<float> parse(Call& call) const { return readText(call, parsePercent); }
    Str format(float fraction) const { return formatPercent(fraction); }
};
inline constexpr PlanoPercentage planoPercentage;

} // namespace as

// One of the choices as a property.
template <class Type, class T>
auto preference(const char* word, const Type& type, T V::*field, const char* sentence = "")
{
    return property(
        word, type, [field](Planogram& planogram) { return (*planogram.prefs).*field; },
        [field](Planogram& planogram, const T& value) { planogram.prefs.set(field, value); }, sentence);
}

// The name of a file, which is read later on.
inline auto fileChoice(const char* word, Str V::*field, const char* sentence = "")
{
    return property(
        word, as::fileName, [field](Planogram& planogram) { return (*planogram.prefs).*field; },
        [field](Call& call, Planogram& planogram, const Str& name) {
            planogram.prefs.set(field, nameToKeep(call, name, call.player.resolvePath({})));
        },
        sentence);
}

// "GetBase" and its like. They take nothing, and answer as the type of the property would.
template <class Type, class Get>
auto getter(const char* word, const Type& type, Get get, const char* sentence = "")
{
    return function(
        word, [get, type = &type](Call& call) { return formatFor(call, *type, get(call)); }, sentence);
}

// "SetBase 1" and its like. They take the whole rest of the statement, and answer nothing.
template <class Set>
auto setter(const char* usage, Set set, const char* sentence = "")
{
    return function(
        usage,
        [set](Call& call) {
            set(call, restOfStatement(call));
            return Str();
        },
        sentence);
}

// The arguments of such setters. A text without a number is 0.
inline float lengthArgument(Call& call, std::string_view text)
{
    return parseUnitLength(text, as::PlanoLength::isInches(call));
}
inline bool flagArgument(std::string_view text) { return text == "1"; }

// For changes to what is selected. Hosts get no answer from setters, but can ask what it is like now.
inline void explainUnless(bool hasRoom, Call& call)
{
    if (!hasRoom)
        call.explain("There is no room for that");
}

Str formatColor(Color24 color); // rgb(255,128,0)

// Puts a bay into the row, and shows it all. It can be undone.
void addBayToRow(Call& call, QorObject& planogram, const BayDesign& design, QorObject* model = nullptr);

// Functions that do nothing at times, and the reason for the trace.
std::vector<CommandWord> idleAtTimes(std::vector<CommandWord> words, std::string_view (*whyIdle)(Call&));

// The parts of the class, each in a file of its own.
std::vector<CommandWord> planoPreferenceWords();
std::vector<CommandWord> planoBayWords();
std::vector<CommandWord> planoProductWords();
std::vector<CommandWord> planoShelfWords();
std::vector<CommandWord> planoFileWords();
std::vector<CommandWord> planoPanelWords();
std::vector<CommandWord> planoDatabaseWords();

} // namespace qorin
