#include "api/node_commands.h"

namespace qorin {

namespace {

// Being current does not keep a node from being deleted.
bool isFree(const UniNode& node) { return !node.isReferenced(); }

void deleteNode(Call&, UniNode& node) { node.getList()->removeNode(node); }

Str deleteAllUnused(Call& call, UniListBase& nodes)
{
    const bool found = nodes.hasUnreferenced();
    if (found && !call.isInquiryOnly()) {
        if (UniNode* const current = nodes.getCurrentNode(); current && !current->isReferenced())
            nodes.setCurrentNode(nullptr);
        nodes.deleteAllUnused();
    }
    return success(found);
}

Str selectByName(Call& call, UniListBase& nodes)
{
    const std::optional<Str> name = as::text.parse(call);
    UniNode* const node = name ? nodes.nodeNamed(*name) : nullptr;
    if (node)
        nodes.setCurrentNode(node);
    return success(node);
}

Str add(std::unique_ptr<UniNode> node, const char* name, UniListBase& nodes)
{
    UniNode& added = nodes.addNode(std::move(node));
    added.setName(name);
    return formatElement(&added, nodes);
}

} // namespace

ElementList elementsOf(NodeList nodes)
{
    return {
        [nodes](Call& call) -> const ListBase& { return nodes(call); },
        [nodes](Call& call) { return nodes(call).getCurrentNode(); },
        [nodes](Call& call, Node* node) { nodes(call).setCurrentNode(static_cast<UniNode*>(node)); },
    };
}

CommandClass makeNodeClass(std::string_view word, NodeList nodes, NodeMaker make, NewNode newNode,
                           const std::vector<CommandWord>& commands)
{
    const auto listFunction = [nodes](const char* usage, Str (*run)(Call&, UniListBase&)) {
        return function(usage, [nodes, run](Call& call) { return run(call, nodes(call)); });
    };
    const auto copy = [nodes, name = newNode.name](Call& call, const UniNode& node) {
        return add(node.clone(), name, nodes(call));
    };
    const auto addNew = [nodes, make, name = newNode.name](Call& call) {
        return add(make(), name, nodes(call));
    };
    const auto simplify = [](Call& call, UniListBase& list) {
        return success(call.isInquiryOnly() ? list.hasDuplicates() : list.mergeDuplicates());
    };

    const std::vector<CommandWord> common = commandsFor<UniNode>({
        elementFunction("Copy", "null", copy),
        function("New", addNew, newNode.sentence),
        deletion(isFree, deleteNode),
        listFunction("DeleteAllUnused", deleteAllUnused),
        listFunction("GetListVersion", [](Call&, UniListBase& list) { return formatChangeId(list); }),
        versionFunction(),
        deprecated(listFunction("Select 'name'", selectByName)),
        listFunction("Simplify", simplify),
    });
    return ClassCommands<UniNode>(Str(word) + "[element]", selectElement, {nameProperty()},
                                  joined(commands, common))
        .withList(elementsOf(nodes));
}

} // namespace qorin
