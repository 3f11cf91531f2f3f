// What the classes of commands have in common whose elements are nodes of a list of the universe.
#pragma once

#include "api/list_commands.h"

namespace qorin {

// By position, else by name, else the list's current node. It is no fault to find none: the function says so
// when it needs one.
template <class T>
auto selectNode(UniList<T> QorUniverse::*list)
{
    return [list](Call& call) -> T* {
        const UniList<T>& nodes = call.universe().*list;
        if (call.position > 0)
            return nodes.nodeAt(static_cast<std::size_t>(call.position));
        if (!call.name.empty())
            return nodes.findName(call.name);
        return call.mayMeanCurrent() ? nodes.getCurrent() : nullptr;
    };
}

// Hosts compare change ids, and know them as signed numbers.
inline Str formatChangeId(std::uint32_t changeId) { return intToText(static_cast<std::int32_t>(changeId)); }
inline Str formatChangeId(const Refresher& item) { return formatChangeId(item.getChangeId()); }

// Being current does not keep a node from being deleted.
template <class T>
bool deleteNode(Call& call, T& node, UniList<T>& list)
{
    T* const current = list.getCurrent();
    list.setCurrent(nullptr);
    const bool removed = call.isInquiryOnly() ? !node.isUsed() : node.remove() == UniNode::Removed;
    if (call.isInquiryOnly() || !removed || current != &node)
        list.setCurrent(current);
    return removed;
}

template <class T>
Str deleteUnusedNodes(Call& call, UniList<T>& list)
{
    T* const current = list.getCurrent();
    list.setCurrent(nullptr);
    const bool found = list.hasUnused();
    if (call.isInquiryOnly() || (current && current->isUsed()))
        list.setCurrent(current);
    if (!call.isInquiryOnly())
        list.deleteAllUnused();
    return success(found);
}

template <class T>
std::vector<Command<T>> nodeListFunctions(UniList<T> QorUniverse::*list)
{
    const auto nodes = [list](Call& call) -> UniList<T>& { return call.universe().*list; };
    return listFunctions<T>(
        nodes, [=](Call& call) { return nodes(call).getCurrent(); },
        [=](Call& call, T* node) { nodes(call).setCurrent(node); });
}

template <class T>
std::vector<Command<T>> collectionFunctions(UniList<T> QorUniverse::*list)
{
    const auto nodes = [list](Call& call) -> UniList<T>& { return call.universe().*list; };
    std::vector<Command<T>> functions = {
        deletion([=](Call& call, T& node) { return deleteNode(call, node, nodes(call)); }),
        function("DeleteAllUnused", [=](Call& call) { return deleteUnusedNodes(call, nodes(call)); }),
        function("GetListVersion", [=](Call& call) { return formatChangeId(nodes(call)); }),
        elementFunction("GetVersion", "", [](Call&, T& node) { return formatChangeId(node); }),
        deprecated(function("Select 'name'",
                            [=](Call& call) {
                                const auto name = as::text.parse(call);
                                T* const node = name ? nodes(call).findName(*name) : nullptr;
                                if (node)
                                    nodes(call).setCurrent(node);
                                return success(node);
                            })),
        function("Simplify",
                 [=](Call& call) {
                     return success(call.isInquiryOnly() ? nodes(call).hasDuplicates()
                                                         : nodes(call).mergeDuplicates());
                 }),
    };
    const std::vector<Command<T>> common = nodeListFunctions(list);
    functions.insert(functions.end(), common.begin(), common.end());
    return functions;
}

// A class whose elements are all nodes of one list. "Copy" and "New" call theirs `newName`.
template <class T>
ClassCommands<T> nodeClass(std::string_view word, UniList<T> QorUniverse::*list, std::string_view newName,
                           std::type_identity_t<std::vector<Command<T>>> commands = {})
{
    const auto add = [=](Call& call, const T* source) {
        UniList<T>& nodes = call.universe().*list;
        return formatElement(&nodes.add(newName, source), nodes);
    };
    commands.insert(commands.begin(), property("Name", as::text, &T::getName, &T::setName));
    commands.push_back(
        elementFunction("Copy", "null", [=](Call& call, T& node) { return add(call, &node); }));
    commands.push_back(function("New", [=](Call& call) { return add(call, nullptr); }));
    return {Str(word) + "[element]", selectNode(list), std::move(commands), collectionFunctions(list)};
}

// The script that an element or the whole scene runs when something happens to it.
inline auto eventScript(std::string_view word, SceneEvent event)
{
    return property(
        word, as::script, [=](const auto& element) { return element.getScripts()[event].get(); },
        [=](auto& element, QorScript* script) { element.setScript(event, script); });
}

// Drags and drops wait for a view that takes them. Until then none begins, and the answer says so.
inline constexpr auto refuseDrag = [](Call&, auto&...) { return Str("0"); };

} // namespace qorin
