#include "scene/uni_list.h"

#include "scene/keepsake.h"
#include "scene/qor_universe.h"

#include <unordered_map>
#include <vector>

namespace qorin {

UniNode& UniListBase::addNode(std::unique_ptr<UniNode> node)
{
    UniNode& added = *node;
    link(std::move(node), nullptr);
    universe_.touch();
    return added;
}

void UniListBase::returnNode(std::unique_ptr<UniNode> node, std::uint64_t identity, std::uint64_t listOrder,
                             const UniNode* near)
{
    node->setIdentity(identity);
    node->listOrder_ = listOrder;
    const auto standsBehind = [listOrder](const Node& other) {
        return static_cast<const UniNode&>(other).listOrder_ > listOrder;
    };
    Node* next = near ? nextOf(*near) : nullptr;
    while (next && !standsBehind(*next))
        next = nextOf(*next);
    for (Node* last = next ? previousOf(*next) : this->last(); last && standsBehind(*last);
         last = previousOf(*last))
        next = last;
    link(std::move(node), next);
}

void UniListBase::removeNode(UniNode& node)
{
    Keepsake::keepCopiesOf(node);
    touch();
    universe_.touch();
    unlink(node).reset();
}

void UniListBase::nodeJoined(Node& node)
{
    static std::uint64_t joins = 0; // mostly at the end of the list
    UniNode& joined = static_cast<UniNode&>(node);
    if (joined.listOrder_ == 0)
        joined.listOrder_ = ++joins;
    joined.list_ = this;
    joined.setParent(this);
    universe_.changes.note(joined);
    joined.joined(universe_);
    touch();
}

void UniListBase::nodeLeft(Node& node)
{
    UniNode& gone = static_cast<UniNode&>(node);
    gone.left(universe_);
    universe_.changes.noteGone(gone);
    gone.listOrder_ = 0;
    gone.list_ = nullptr;
    gone.setParent(nullptr);
    if (current_ == &node)
        setCurrentNode(nullptr);
}

UniNode* UniListBase::findCounterpart(const UniNode& node) const
{
    UniNode* candidate = firstNode();
    while (candidate && candidate->getIdentity() != node.getIdentity())
        candidate = nodeAfter(*candidate);
    return candidate;
}

void UniListBase::leaveOutsiders(const UniListBase* successor)
{
    std::unordered_map<std::uint64_t, UniNode*> heirs;
    for (UniNode* node = successor ? successor->firstNode() : nullptr; node; node = nodeAfter(*node))
        heirs[node->getIdentity()] = node;
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node)) {
        const auto found = heirs.find(node->getIdentity());
        leaveToOutsiders(*node, found == heirs.end() ? nullptr : found->second);
    }
}

void UniListBase::leaveToOutsiders(UniNode& node, UniNode* heir)
{
    std::unordered_map<const QorUniverse*, UniNode*> copies;
    for (NodeLink *link = node.firstLink(), *next; link; link = next) {
        next = link->next();
        Refresher* const user = link->getUser();
        QorUniverse* const home = user ? user->getUniverse() : nullptr;
        if (home == &universe_ || !(heir || home))
            continue;
        UniNode*& copy = copies[home];
        if (!heir && !copy) {
            copy = &node.copyInto(*home, UniNode::KeptApart);
            copy->setIdentity(node.getIdentity());
        }
        link->relink(heir ? heir : copy);
        if (user)
            user->touch();
    }
    if (!heir)
        Keepsake::keepCopiesOf(node);
}

bool UniListBase::hasUnreferenced() const
{
    for (const UniNode* node = firstNode(); node; node = nodeAfter(*node))
        if (!node->isReferenced())
            return true;
    return false;
}

bool UniListBase::deleteAllUnused()
{
    bool changed = false;
    for (UniNode *node = firstNode(), *next; node; node = next) {
        next = nodeAfter(*node);
        changed |= node->remove() == UniNode::Removed;
    }
    return changed;
}

namespace {

// The first of all nodes that are the same.
class Originals {
public:
    // The original of this node; null when it is one itself.
    UniNode* find(UniNode& node)
    {
        const std::optional<std::size_t> hash = node.valueHash();
        if (!hash)
            return nullptr;
        for (auto [entry, end] = nodes_.equal_range(*hash); entry != end; ++entry)
            if (entry->second->isSameAs(node))
                return entry->second;
        nodes_.emplace(*hash, &node);
        return nullptr;
    }

private:
    std::unordered_multimap<std::size_t, UniNode*> nodes_;
};

} // namespace

bool UniListBase::hasDuplicates() const
{
    Originals originals;
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node))
        if (originals.find(*node))
            return true;
    return false;
}

bool UniListBase::mergeDuplicates()
{
    bool changed = false;
    Originals originals;
    for (UniNode *node = firstNode(), *next; node; node = next) {
        next = nodeAfter(*node);
        UniNode* const original = originals.find(*node);
        if (!original)
            continue;
        if (node == current_)
            current_ = original;
        node->replaceBy(original);
        removeNode(*node);
        changed = true;
    }
    return changed;
}

void UniListBase::releaseReferences()
{
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node))
        node->releaseReferences();
}

void UniListBase::visitMarkedReferences(const LinkVisitor& visit)
{
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node))
        if (node->mark)
            node->visitReferences(visit);
}

void UniListBase::adoptNodes(UniListBase& from)
{
    while (UniNode* const node = from.firstNode()) {
        std::unique_ptr<Node> owned = from.unlink(*node);
        if (!node->getName().empty())
            static_cast<Node*>(node)->setName(firstFreeName(node->getName()));
        link(std::move(owned), nullptr);
        node->cameFrom(from.universe_);
    }
}

} // namespace qorin
