// The nodes of one kind in a universe, with a current one: the node that a statement means when it names
// none.
#pragma once

#include "scene/uni_node.h"

namespace qorin {

// What the lists of all kinds do alike.
class UniListBase : public ListBase, public Refresher {
public:
    explicit UniListBase(QorUniverse& universe) : universe_(universe) {}

    QorUniverse* getUniverse() const override { return &universe_; }

    UniNode* getCurrentNode() const { return current_; }
    void setCurrentNode(UniNode* node) { set(current_, node); }

    // The first node of exactly this name.
    UniNode* nodeNamed(std::string_view name) const { return static_cast<UniNode*>(findNode(name, true)); }

    // Appends a node of the list's own kind.
    UniNode& addNode(std::unique_ptr<UniNode> node);

    // Brings back a node that has gone, or its like, to where it stood. What it holds is up to the caller. It
    // is looked for from a node of the list that may stand near it, or else from the end.
    void returnNode(std::unique_ptr<UniNode> node, std::uint64_t identity, std::uint64_t listOrder,
                    const UniNode* near);

    // Deletes a node, whoever uses it.
    void removeNode(UniNode& node);

    // Whether there is a node that nothing refers to.
    bool hasUnreferenced() const;
    // In one pass: what only a later node uses stays.
    bool deleteAllUnused();

    // Of nodes with equal values the first one stays and takes over the users of the others. A current node
    // hands that on, too.
    bool hasDuplicates() const;
    bool mergeDuplicates();

    template <class Visit>
    void visitNodes(Visit visit) const
    {
        for (UniNode* node = firstNode(); node; node = nodeAfter(*node))
            visit(*node);
    }

    void releaseReferences();
    void visitMarkedReferences(const LinkVisitor& visit); // of the nodes that are marked

    // What the node is here, where this is a list of the same scene at another time. Null when there is none.
    UniNode* findCounterpart(const UniNode& node) const;

    // Before a node goes: whoever refers to it from another universe goes on with its heir or, where there is
    // none, with a copy of his own.
    void leaveToOutsiders(UniNode& node, UniNode* heir);

    // Before all nodes here go: whoever refers to one from another universe goes on with its counterpart or,
    // where there is none, with a copy of his own.
    void leaveOutsiders(const UniListBase* successor);

    // Takes over all nodes of another list of the same kind. Whose name is taken gets a free one.
    void adoptNodes(UniListBase& from);

protected:
    void nodeJoined(Node& node) override;
    void nodeLeft(Node& node) override;

private:
    UniNode* firstNode() const { return static_cast<UniNode*>(first()); }
    static UniNode* nodeAfter(const UniNode& node) { return static_cast<UniNode*>(nextOf(node)); }

    QorUniverse& universe_;
    UniNode* current_ = nullptr;
};

template <class T>
class UniList : public List<T, UniListBase> {
public:
    using List<T, UniListBase>::List;

    // A new node at the end, with the values of `source` when there is one. The name need not be free:
    // makeUniqueName gives one that is.
    T& add(std::string_view name, const T* source = nullptr)
    {
        auto node = std::make_unique<T>();
        if (source)
            *node = *source;
        T& added = static_cast<T&>(this->addNode(std::move(node)));
        added.setName(name);
        return added;
    }

    T* getCurrent() const { return static_cast<T*>(this->getCurrentNode()); }
    void setCurrent(T* node) { this->setCurrentNode(node); }
};

} // namespace qorin
