// References from one thing of a scene to a node: a material's to its colours, an instance's to its material.
//
// A reference is linked into its node's chain of users. So a node knows who uses it, tells its users of a
// change, and lets another node take its place, each at the cost of its users and not of the scene. When a
// node goes, its references become null.
#pragma once

#include "scene/refresher.h"

namespace qorin {

class UniNode;

class NodeLink {
public:
    NodeLink(const NodeLink&) = delete;

    UniNode* getNode() const { return node_; }

    // Whom the node tells of its changes. A link without a user only watches the node, and does not count as
    // use.
    Refresher* getUser() const { return user_; }

    // The next in the chain of the node's links.
    NodeLink* next() const { return next_; }

    // Refers to another node of the same class, or to none, without telling anybody.
    void relink(UniNode* node);

protected:
    explicit NodeLink(Refresher* user)
        : user_(user)
    {
    }
    ~NodeLink() { relink(nullptr); }

private:
    UniNode* node_ = nullptr;
    Refresher* const user_;
    NodeLink* previous_ = nullptr;
    NodeLink* next_ = nullptr;
};

// A reference that keeps a node in use. Assigning one takes over the node, not the user, so that things which
// hold references can be copied member by member.
template <class T>
class NodeRef : public NodeLink {
public:
    explicit NodeRef(Refresher& user)
        : NodeLink(&user)
    {
    }
    NodeRef& operator=(const NodeRef& other) { return *this = other.get(); }

    NodeRef& operator=(T* node)
    {
        relink(node);
        return *this;
    }

    T* get() const { return static_cast<T*>(getNode()); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }
};

// Looks at a node without using it, and sees null when it has gone: what a view, a drag or a script holds.
template <class T>
class NodeWatch : public NodeLink {
public:
    explicit NodeWatch(T* node = nullptr)
        : NodeLink(nullptr)
    {
        relink(node);
    }
    NodeWatch(const NodeWatch& other)
        : NodeWatch(other.get())
    {
    }
    NodeWatch& operator=(const NodeWatch& other) { return *this = other.get(); }

    NodeWatch& operator=(T* node)
    {
        relink(node);
        return *this;
    }

    T* get() const { return static_cast<T*>(getNode()); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }
};

} // namespace qorin
