// Lists of named nodes: the colours, materials, objects and other named things of a scene.
//
// A list owns its nodes and knows their order, names and positions. Adding, removing, finding by name and
// asking for a position cost the same in a list of ten as in one of ten thousand, also when all names are
// equal: hosts name every new node "OBJECT". Positions count from 1; 0 and null mean none.
//
//     List<Shelf> shelves;
//     Shelf& top = shelves.addTail(std::make_unique<Shelf>("Top"));
//     for (Shelf& shelf : shelves) ...   // the node just visited may be removed, others must stay
//
// Searches and positions are looked up in tables that the list repairs when it is asked, so only the thread
// that changes a list may ask for them. Walking over a list that nobody changes is safe from any thread.
#pragma once

#include "core/list_positions.h"
#include "core/name_index.h"
#include "core/str.h"

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <type_traits>
#include <utility>

namespace qorin {

class ListBase;

class Node {
public:
    explicit Node(std::string_view name = {}) : name_(name) {}
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    virtual ~Node();

    const Str& getName() const { return name_; }

    // A node without a name is found by no search.
    void setName(std::string_view name);

    // Set by whoever goes through the nodes of a scene, to tell which ones he has met.
    std::int8_t mark = 0;

private:
    friend class ListBase;
    friend class NameIndex;
    friend struct InListOrder;
    friend class ListPositions;

    Str name_;
    ListBase* list_ = nullptr;
    Node* previous_ = nullptr;
    Node* next_ = nullptr;
    std::size_t place_ = 0; // in the list's positions, where these still have it

    Namesakes* namesakes_ = nullptr;
    Namesakes::iterator amongNamesakes_;
};

// What lists of every node class share.
class ListBase {
public:
    // Longer names are cut, so that every name fits where others keep names.
    static constexpr std::size_t MaxNameLength = 999;

    ListBase() = default;
    ListBase(const ListBase&) = delete;
    ListBase& operator=(const ListBase&) = delete;

    std::size_t count() const { return count_; }
    bool isEmpty() const { return count_ == 0; }
    bool contains(const Node& node) const { return node.list_ == this; }

    // 0 for a node of another list.
    std::size_t position(const Node& node) const;

    // For code that serves lists of every class. Others ask the list itself, which knows what its nodes are.
    Node* nodeAtPosition(std::size_t position) const;
    Node* findNode(std::string_view name, bool exact) const;

    // A name that no node has: `name` with its number replaced by the one after the highest in use. It is
    // numbered even when `name` itself is free: Red gives Red1, and Red3 beside a Red2.
    Str makeUniqueName(std::string_view name) const;

    // `name` itself when no node has it, else the name without its number, else the first free number behind
    // that.
    Str firstFreeName(std::string_view name) const;

    void setAllMarks(std::int8_t value);

protected:
    virtual ~ListBase();

    // Called when a node has come or gone, before anybody else sees it.
    virtual void nodeJoined(Node&) {}
    virtual void nodeLeft(Node&) {}

    // Before `next`; at the end when there is none.
    void link(std::unique_ptr<Node> node, Node* next);
    std::unique_ptr<Node> unlink(Node& node);
    void clearNodes();

    Node* first() const { return first_; }
    Node* last() const { return last_; }
    static Node* nextOf(const Node& node) { return node.next_; }
    static Node* previousOf(const Node& node) { return node.previous_; }

private:
    friend class Node;
    friend struct InListOrder;

    NameIndex& names() const;

    Node* first_ = nullptr;
    Node* last_ = nullptr;
    std::size_t count_ = 0;

    // Of as many nodes as have been asked for.
    mutable ListPositions positions_;
    mutable std::unique_ptr<NameIndex> names_;
};

// `Base` lets a kind of list stand on more than ListBase.
template <class T, class Base = ListBase>
class List : public Base {
public:
    using Base::Base;
    ~List() override { this->clearNodes(); }

    template <class Kind>
    Kind& addHead(std::unique_ptr<Kind> node)
    {
        return add(std::move(node), first());
    }
    template <class Kind>
    Kind& addTail(std::unique_ptr<Kind> node)
    {
        return add(std::move(node), nullptr);
    }
    template <class Kind>
    Kind& insertBefore(std::unique_ptr<Kind> node, T& next)
    {
        return add(std::move(node), &next);
    }
    template <class Kind>
    Kind& insertAfter(std::unique_ptr<Kind> node, T& previous)
    {
        return add(std::move(node), nextOf(previous));
    }

    std::unique_ptr<T> take(T& node)
    {
        return std::unique_ptr<T>(static_cast<T*>(this->unlink(node).release()));
    }
    void remove(T& node) { take(node); }
    void clear() { this->clearNodes(); }

    T* getFirst() const { return cast(first()); }
    T* getLast() const { return cast(last()); }
    T* next(const T& node) const { return cast(nextOf(node)); }
    T* previous(const T& node) const { return cast(previousOf(node)); }

    T* nodeAt(std::size_t position) const { return cast(this->nodeAtPosition(position)); }

    // The first node of this name; letters of either case are the same unless `exact`.
    T* findName(std::string_view name, bool exact = true) const { return cast(this->findNode(name, exact)); }

    class Iterator {
    public:
        using iterator_category = std::input_iterator_tag;
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using pointer = T*;
        using reference = T&;

        explicit Iterator(Node* node) : node_(node), next_(node ? nextOf(*node) : nullptr) {}
        T& operator*() const { return *cast(node_); }
        T* operator->() const { return cast(node_); }
        Iterator& operator++() { return *this = Iterator(next_); }
        bool operator==(const Iterator& other) const { return node_ == other.node_; }

    private:
        Node* node_;
        Node* next_; // known beforehand, since the node may be gone when the walk goes on
    };
    Iterator begin() const { return Iterator(first()); }
    Iterator end() const { return Iterator(nullptr); }

private:
    using Base::first;
    using Base::last;
    using Base::link;
    using Base::nextOf;
    using Base::previousOf;

    static T* cast(Node* node) { return static_cast<T*>(node); }

    template <class Kind>
    Kind& add(std::unique_ptr<Kind> node, Node* next)
    {
        static_assert(std::is_base_of_v<T, Kind>);
        Kind& added = *node;
        link(std::move(node), next);
        return added;
    }
};

} // namespace qorin
