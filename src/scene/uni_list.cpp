#include "scene/uni_list.h"

#include "scene/qor_universe.h"

namespace qorin {

UniNode& UniListBase::addNode(std::unique_ptr<UniNode> node)
{
    UniNode& added = *node;
    link(std::move(node), nullptr);
    universe_.touch();
    return added;
}

void UniListBase::removeNode(UniNode& node)
{
    touch();
    universe_.touch();
    unlink(node).reset();
}

void UniListBase::nodeJoined(Node& node)
{
    UniNode& joined = static_cast<UniNode&>(node);
    joined.list_ = this;
    joined.setParent(this);
    joined.joined(universe_);
    touch();
}

void UniListBase::nodeLeft(Node& node)
{
    UniNode& gone = static_cast<UniNode&>(node);
    gone.left(universe_);
    gone.list_ = nullptr;
    gone.setParent(nullptr);
    if (current_ == &node)
        setCurrentNode(nullptr);
}

bool UniListBase::hasUnused() const
{
    for (const UniNode* node = firstNode(); node; node = nodeAfter(*node))
        if (!node->isUsed())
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

bool UniListBase::hasDuplicates() const
{
    for (const UniNode* node = firstNode(); node; node = nodeAfter(*node))
        for (const UniNode* later = nodeAfter(*node); later; later = nodeAfter(*later))
            if (node->isSameAs(*later))
                return true;
    return false;
}

bool UniListBase::mergeDuplicates()
{
    bool changed = false;
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node)) {
        for (UniNode *later = nodeAfter(*node), *next; later; later = next) {
            next = nodeAfter(*later);
            if (!node->isSameAs(*later))
                continue;
            if (later == current_)
                current_ = node;
            later->replaceBy(node);
            removeNode(*later);
            changed = true;
        }
    }
    return changed;
}

void UniListBase::releaseReferences()
{
    for (UniNode* node = firstNode(); node; node = nodeAfter(*node))
        node->releaseReferences();
}

void UniListBase::adoptNodes(UniListBase& from)
{
    while (UniNode* const node = from.firstNode()) {
        std::unique_ptr<Node> owned = from.unlink(*node);
        if (!node->getName().empty())
            static_cast<Node*>(node)->setName(firstFreeName(node->getName()));
        link(std::move(owned), nullptr);
    }
}

} // namespace qorin
