#include "core/list.h"

#include "core/encoding.h"

#include <cassert>

namespace qorin {

Node::~Node() { assert(!list_ && "nodes are deleted by their list"); }

void Node::setName(std::string_view name)
{
    NameIndex* const index = list_ ? list_->names_.get() : nullptr;
    if (index)
        index->remove(*this);
    name_ = name;
    if (index)
        index->add(*this);
}

ListBase::~ListBase() = default;

void ListBase::link(std::unique_ptr<Node> owned, Node* next)
{
    Node& node = *owned.release();
    assert(!node.list_ && (!next || next->list_ == this));

    // The nodes behind the new one move, so their positions are no longer known.
    if (next && positions_.contains(*next))
        positions_.cutAt(*next);

    node.list_ = this;
    node.next_ = next;
    node.previous_ = next ? next->previous_ : last_;
    (node.previous_ ? node.previous_->next_ : first_) = &node;
    (next ? next->previous_ : last_) = &node;
    ++count_;
    if (names_)
        names_->add(node);
    nodeJoined(node);
}

std::unique_ptr<Node> ListBase::unlink(Node& node)
{
    assert(node.list_ == this);
    if (names_)
        names_->remove(node);
    if (positions_.contains(node))
        positions_.remove(node);

    (node.previous_ ? node.previous_->next_ : first_) = node.next_;
    (node.next_ ? node.next_->previous_ : last_) = node.previous_;
    node.list_ = nullptr;
    node.previous_ = node.next_ = nullptr;
    --count_;
    nodeLeft(node);
    return std::unique_ptr<Node>(&node);
}

void ListBase::clearNodes()
{
    // Keeping the tables up to date for nodes that all go would only cost time.
    names_.reset();
    positions_.clear();
    while (first_)
        unlink(*first_);
}

std::size_t ListBase::position(const Node& node) const
{
    if (!contains(node))
        return 0;
    while (!positions_.contains(node))
        nodeAtPosition(positions_.count() + 1);
    return positions_.of(node);
}

Node* ListBase::nodeAtPosition(std::size_t position) const
{
    if (position < 1 || position > count_)
        return nullptr;
    while (positions_.count() < position)
        positions_.append(positions_.last() ? *positions_.last()->next_ : *first_);
    return positions_.at(position);
}

NameIndex& ListBase::names() const
{
    if (!names_)
        names_ = std::make_unique<NameIndex>(first_);
    return *names_;
}

// A name may be looked for in thousands of lists, most of them empty. Those need no tables.
Node* ListBase::findNode(std::string_view name, bool exact) const
{
    return isEmpty() ? nullptr : names().find(name, exact);
}

Str ListBase::makeUniqueName(std::string_view name) const
{
    std::string_view base = name;
    for (;;) {
        takeTrailingNumber(base);
        const Str number = nextNumber(names().highestNumber(base));
        if (base.size() + number.size() <= MaxNameLength)
            return Str(base) + number;
        if (number.size() >= MaxNameLength) // none above the highest fits, but many below are free
            return names().firstFreeName({});
        base = cutToLength(base, MaxNameLength - number.size());
    }
}

Str ListBase::firstFreeName(std::string_view name) const
{
    if (!names().find(name, true))
        return Str(name);
    std::string_view base = name;
    takeTrailingNumber(base);
    if (!base.empty() && !names().find(base, true))
        return Str(base);
    for (;;) {
        Str free = names().firstFreeName(base);
        if (free.size() <= MaxNameLength)
            return free;
        base = cutToLength(base, base.size() + MaxNameLength - free.size());
    }
}

void ListBase::setAllMarks(std::int8_t value)
{
    for (Node* node = first_; node; node = node->next_)
        node->mark = value;
}

} // namespace qorin
