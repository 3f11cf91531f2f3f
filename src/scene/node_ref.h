// References between the things of a scene: a material's to its colours, an instance's to its object.
//
// A reference is linked into its item's chain of users. So an item knows who uses it, tells its users of a
// change, and lets another one take its place, each at the cost of its users and not of the scene. When an
// item goes, its references become null.
#pragma once

#include "scene/refresher.h"

#include <vector>

namespace qorin {

class SceneItem;

class NodeLink {
public:
    NodeLink(const NodeLink&) = delete;

    SceneItem* getItem() const { return item_; }

    // Whom the item tells of its changes. A link without a user only watches, and does not count as use.
    Refresher* getUser() const { return user_; }

    // The next in the chain of the item's links.
    NodeLink* next() const { return next_; }
    // The next one who uses the item, or null.
    Refresher* nextUser() const { return firstUser(next_); }
    static Refresher* firstUser(const NodeLink* link);

    // Refers to another item of the same class, or to none, without telling anybody.
    void relink(SceneItem* item);

protected:
    explicit NodeLink(Refresher* user) : user_(user) {}
    ~NodeLink() { relink(nullptr); }

private:
    void insert(bool isQuiet);

    SceneItem* item_ = nullptr;
    Refresher* const user_;
    NodeLink* previous_ = nullptr;
    NodeLink* next_ = nullptr;
};

// What can be referred to.
class SceneItem : public Refresher {
public:
    ~SceneItem() override;

    // The links that refer to this, the latest first, but those of quiet users after all others.
    NodeLink* firstLink() const { return links_; }

    // The one who came last to use this, or null.
    Refresher* latestUser() const { return NodeLink::firstUser(links_); }

    // Who uses this, where all that do are of one class.
    template <class User>
    std::vector<User*> usersAs() const;
    template <class User, class Visit>
    void visitUsersAs(Visit visit) const
    {
        for (const NodeLink* link = links_; link; link = link->next())
            if (link->getUser())
                visit(*static_cast<User*>(link->getUser()));
    }

protected:
    SceneItem& operator=(const SceneItem&) { return *this; }

    void refresh(std::uint32_t changeId) override { refreshUsers(changeId); }
    void refreshUsers(std::uint32_t changeId);

private:
    friend class NodeLink;
    NodeLink* lastLink() const;

    NodeLink* links_ = nullptr;
    NodeLink* quietLinks_ = nullptr; // the first one of a quiet user
};

template <class User>
std::vector<User*> SceneItem::usersAs() const
{
    std::vector<User*> users;
    visitUsersAs<User>([&](User& user) { users.push_back(&user); });
    return users;
}

// A reference that keeps an item in use. Assigning one takes over the item, not the user, so that things
// which hold references can be copied member by member.
template <class T>
class NodeRef : public NodeLink {
public:
    explicit NodeRef(Refresher& user) : NodeLink(&user) {}
    NodeRef& operator=(const NodeRef& other)
    {
        relink(other.getItem());
        return *this;
    }

    NodeRef& operator=(T* item)
    {
        relink(item);
        return *this;
    }

    T* get() const { return static_cast<T*>(getItem()); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }
};

// Looks at an item without using it, and sees null when it has gone: what a view, a drag or a script holds.
template <class T>
class NodeWatch : public NodeLink {
public:
    explicit NodeWatch(T* item = nullptr) : NodeLink(nullptr) { relink(item); }
    NodeWatch(const NodeWatch& other) : NodeLink(nullptr) { relink(other.getItem()); }
    NodeWatch& operator=(const NodeWatch& other)
    {
        relink(other.getItem());
        return *this;
    }

    NodeWatch& operator=(T* item)
    {
        relink(item);
        return *this;
    }

    T* get() const { return static_cast<T*>(getItem()); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }
};

// Those that are still there.
template <class T>
std::vector<T*> present(const std::vector<NodeWatch<T>>& watches)
{
    std::vector<T*> found;
    for (T* const item : watches)
        if (item)
            found.push_back(item);
    return found;
}

} // namespace qorin
