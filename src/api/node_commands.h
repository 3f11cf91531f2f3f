// What the classes of commands have in common whose elements are nodes of a list of the universe.
#pragma once

#include "api/commands.h"

namespace qorin {

// Hosts compare change ids, and know them as signed numbers.
inline Str formatChangeId(std::uint32_t changeId) { return intToText(static_cast<std::int32_t>(changeId)); }
inline Str formatChangeId(const Refresher& item) { return formatChangeId(item.getChangeId()); }

// "GetVersion" of whatever has a change id.
inline auto versionFunction()
{
    return elementFunction("GetVersion", "",
                           [](Call&, const Refresher& element) { return formatChangeId(element); });
}

// A list of the universe.
using NodeList = SmallFunction<UniListBase&(Call&), 1>;

template <class T>
NodeList nodesIn(UniList<T> QorUniverse::*list)
{
    return [list](Call& call) -> UniListBase& { return call.universe().*list; };
}

// What its class has "GetCount", "GetCurrent" and "SetCurrent" for.
ElementList elementsOf(NodeList nodes);

// What "Copy" and "New" call theirs, and a sentence for "New" where there is more to say than of every list.
struct NewNode {
    NewNode(const char* nodeName, const char* newSentence = "") : name(nodeName), sentence(newSentence) {}

    const char* name;
    const char* sentence;
};

using NodeMaker = std::unique_ptr<UniNode> (*)();
CommandClass makeNodeClass(std::string_view word, NodeList nodes, NodeMaker make, NewNode newNode,
                           const std::vector<CommandWord>& commands);

// A class whose elements are all nodes of one list.
template <class T>
CommandClass nodeClass(std::string_view word, UniList<T> QorUniverse::*list, NewNode newNode,
                       CommandsFor<std::type_identity_t<T>> commands = {})
{
    const auto make = []() -> std::unique_ptr<UniNode> { return std::make_unique<T>(); };
    return makeNodeClass(word, nodesIn(list), make, newNode, commandsFor(commands));
}

// The script that an element or the whole scene runs when something happens to it.
inline auto eventScript(const char* word, SceneEvent event, const char* sentence = "")
{
    return property(
        word, as::script, [=](const auto& element) { return element.getScripts()[event].get(); },
        [=](auto& element, QorScript* script) { element.setScript(event, script); }, sentence);
}

} // namespace qorin
