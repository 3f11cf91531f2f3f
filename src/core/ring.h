// Rings: lists whose members carry their own links, so that joining and leaving cost the same in any list and
// need no memory. A member leaves its ring by itself when it is destroyed; one that outlives its ring is in
// none.
//
//     class Cursor : public DRNode<Cursor> { ... };      Ring<Cursor> cursors;      cursors.append(cursor);
//
// What is in several rings at once has a node for each, told apart by a tag: DRNode<Obj, Type>.
#pragma once

namespace qorin {

template <class T, class Tag>
class Ring;

template <class T, class Tag = T>
class DRNode {
public:
    DRNode() = default;
    DRNode(const DRNode&) = delete;
    DRNode& operator=(const DRNode&) = delete;
    ~DRNode() { unlink(); }

private:
    friend class Ring<T, Tag>;

    void linkBefore(DRNode& next)
    {
        prev_ = next.prev_;
        next_ = &next;
        prev_->next_ = next.prev_ = this;
    }

    void unlink()
    {
        prev_->next_ = next_;
        next_->prev_ = prev_;
        prev_ = next_ = this;
    }

    // One that is in no ring is a ring by itself.
    DRNode* prev_ = this;
    DRNode* next_ = this;
};

template <class T, class Tag = T>
class Ring {
public:
    Ring() = default;
    ~Ring()
    {
        while (!isEmpty())
            head_.next_->unlink();
    }

    bool isEmpty() const { return !isInOne(head_); }

    // Null where there is none.
    T* first() const { return member(head_.next_); }
    T* last() const { return member(head_.prev_); }
    T* next(const T& of) const { return member(node(of).next_); }
    T* previous(const T& of) const { return member(node(of).prev_); }

    // A member of another ring leaves that one.
    void append(T& member)
    {
        remove(member);
        node(member).linkBefore(head_);
    }
    void prepend(T& member)
    {
        remove(member);
        node(member).linkBefore(*head_.next_);
    }

    // Does nothing when it is in none.
    static void remove(T& member) { node(member).unlink(); }
    static bool isInOne(const DRNode<T, Tag>& member) { return member.next_ != &member; }

private:
    using Node = DRNode<T, Tag>;

    static Node& node(T& member) { return member; }
    static const Node& node(const T& member) { return member; }
    T* member(Node* node) const { return node == &head_ ? nullptr : static_cast<T*>(node); }

    Node head_;
};

} // namespace qorin
