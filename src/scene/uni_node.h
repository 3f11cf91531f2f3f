// The named things that a universe is made of: colours, materials, pictures, shapes, objects and so on.
//
// A new kind of node needs three things, and gets copying, replacing and marking from here:
//
//     class QorLamp : public UniNode {
//     public:
//         void visitReferences(const LinkVisitor& visit) override { visit(color_); }
//         std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
//         UniListBase& listIn(QorUniverse& universe) const override { return universe.lamps; }
//
//         void setWatts(float watts) { set(watts_, std::clamp(watts, 0.0f, 100.0f)); }
//     private:
//         NodeRef<QorColor> color_{*this};
//         float watts_ = 40;
//     };
//
// So a kind can be made from nothing, and be assigned member by member.
#pragma once

#include "core/list.h"
#include "scene/scene_changes.h"

#include <functional>
#include <memory>
#include <optional>

namespace qorin {

class UniListBase;

using LinkVisitor = std::function<void(NodeLink&)>;

class UniNode : public Node, public RecordedItem {
public:
    UniNode() = default;

    // Names are cut to their limit. They need not be unique: a search answers the first.
    void setName(std::string_view name);

    // The list that the node stands in.
    UniListBase* getList() const { return list_; }

    // Grows from each node of a list to the next.
    std::uint64_t getListOrder() const { return listOrder_; }

    // Whether something refers to it, here or in another player's scene. To be used, it is enough to be the
    // current node of its list.
    bool isReferenced() const { return latestUser(); }
    bool isUsed() const;

    // Everything that uses this node refers to the other one from now on; to none when that is of another
    // kind.
    void replaceBy(UniNode* other);

    enum RemoveResult { Removed = 0, StillUsed = 10 };
    // Deletes the node when nothing uses it.
    RemoveResult remove();

    // The node of this kind and name in another universe. When there is none yet, it is made there as a copy,
    // with the counterparts of all that this node refers to. Namesakes that are copied together stay apart,
    // under names of their own; those that are there already do so when that is asked for.
    enum Namesakes { Joined, KeptApart };
    UniNode& copyInto(QorUniverse& target, Namesakes namesakes = Joined);

    // Marks this node and all that it needs.
    void markUsed();

    // Whether the other node is of the same kind and holds equal values, so that one can stand for both.
    virtual bool isSameAs(const UniNode&) const { return false; }

    // Equal for nodes that are the same, so that one is found among thousands. A node that never is the same
    // as another has none.
    virtual std::optional<std::size_t> valueHash() const { return {}; }

    // Whether this is a part of what refers to it, as a mesh is of its object. Such a node is copied with it,
    // whatever has its name where the copy goes.
    virtual bool isPart() const { return false; }

    // Calls `visit` with every reference to another node that this one holds.
    virtual void visitReferences(const LinkVisitor&) {}

    // Lets go of everything, without telling anybody: for a universe that goes as a whole.
    virtual void releaseReferences();

    // A copy that stands in no list and has no name.
    virtual std::unique_ptr<UniNode> clone() const = 0;

    virtual UniListBase& listIn(QorUniverse& universe) const = 0;

protected:
    UniNode& operator=(const UniNode&) { return *this; }

    template <class Kind>
    static std::unique_ptr<UniNode> cloneOf(const Kind& node)
    {
        auto copy = std::make_unique<Kind>();
        *copy = node;
        return copy;
    }

    // Tells the users, then the universe.
    void refresh(std::uint32_t changeId) override;

    virtual void nameChanged() {}

    // The node has come into a universe, new or from another one; or it has gone from one.
    virtual void joined(QorUniverse&) {}
    virtual void left(QorUniverse&) {}

    // The node, or the one that it is a copy of, has come to its universe from this one.
    virtual void cameFrom(const QorUniverse&) {}

    // A copy refers to the nodes of its own universe by now.
    virtual void referencesReplaced() {}

private:
    friend class UniListBase;

    UniListBase* list_ = nullptr;
    std::uint64_t listOrder_ = 0;
};

} // namespace qorin
