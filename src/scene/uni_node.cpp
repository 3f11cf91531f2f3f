#include "scene/uni_node.h"

#include "core/encoding.h"
#include "scene/qor_universe.h"
#include "scene/uni_list.h"

#include <typeinfo>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace qorin {

void UniNode::setName(std::string_view name)
{
    name = cutToLength(name, ListBase::MaxNameLength);
    if (name == getName())
        return;
    Node::setName(name);
    touch();
    nameChanged();
}

bool UniNode::isUsed() const { return (list_ && list_->getCurrentNode() == this) || isReferenced(); }

void UniNode::replaceBy(UniNode* other)
{
    if (other == this)
        return;
    if (other && typeid(*other) != typeid(*this))
        other = nullptr;
    for (NodeLink *link = firstLink(), *next; link; link = next) {
        next = link->next();
        if (!link->getUser())
            continue;
        link->relink(other);
        link->getUser()->touch();
    }
}

UniNode::RemoveResult UniNode::remove()
{
    if (isUsed())
        return StillUsed;
    list_->removeNode(*this);
    return Removed;
}

UniNode& UniNode::copyInto(QorUniverse& target, Namesakes namesakes)
{
    // What a copy refers to is copied after it, from this list, so that a long row of references costs no
    // stack.
    std::vector<UniNode*> incomplete;
    std::unordered_map<const UniNode*, UniNode*> counterparts;
    std::unordered_set<const UniNode*> copies;
    const auto counterpart = [&](UniNode& node) -> UniNode& {
        UniNode*& found = counterparts[&node];
        if (found)
            return *found;
        UniListBase& list = node.listIn(target);
        if (namesakes == Joined && (&node == this || !node.isPart()))
            found = list.nodeNamed(node.getName());
        if (!found || copies.count(found)) {
            found = &list.addNode(node.clone());
            if (!node.getName().empty())
                found->setName(list.firstFreeName(node.getName()));
            if (const QorUniverse* const source = node.getUniverse())
                found->cameFrom(*source);
            copies.insert(found);
            incomplete.push_back(found);
        }
        return *found;
    };

    UniNode& result = counterpart(*this);
    while (!incomplete.empty()) {
        UniNode& copy = *incomplete.back();
        incomplete.pop_back();
        copy.visitReferences([&](NodeLink& link) {
            if (auto* const node = static_cast<UniNode*>(link.getItem()))
                link.relink(&counterpart(*node));
        });
        copy.referencesReplaced();
        copy.touch();
    }
    return result;
}

void UniNode::markUsed()
{
    std::vector<UniNode*> unmarked = {this};
    while (!unmarked.empty()) {
        UniNode& node = *unmarked.back();
        unmarked.pop_back();
        if (node.mark)
            continue;
        node.mark = 1;
        node.visitReferences([&](NodeLink& link) {
            if (auto* const needed = static_cast<UniNode*>(link.getItem()))
                unmarked.push_back(needed);
        });
    }
}

void UniNode::releaseReferences()
{
    visitReferences([](NodeLink& link) { link.relink(nullptr); });
}

void UniNode::refresh(std::uint32_t changeId)
{
    refreshUsers(changeId);
    if (QorUniverse* const universe = getUniverse()) {
        universe->changes.note(*this);
        universe->propagate(changeId);
    }
}

} // namespace qorin
