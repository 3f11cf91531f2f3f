// The positions of the nodes at the beginning of a list. Nodes come behind the others and go anywhere. One
// that goes leaves a gap, so that the others need not move; asking who is where, in either direction, takes a
// logarithmic time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace qorin {

class Node;

class ListPositions {
public:
    std::size_t count() const { return count_; }
    bool contains(const Node& node) const;

    // From 1.
    std::size_t of(const Node& node) const;
    Node* at(std::size_t position) const;

    // The one with the highest position, or null.
    Node* last() const { return places_.empty() ? nullptr : places_.back(); }

    void append(Node& node);
    void remove(const Node& node);
    // From this node on, nothing is known any more.
    void cutAt(const Node& node);
    void clear();

private:
    void dropLastGaps();

    std::vector<Node*> places_; // null for a gap
    // Element i, from 1 and behind one that is not used, says how many nodes are in places i - (i & -i) + 1
    // to i: a binary indexed tree.
    std::vector<std::uint32_t> counts_{0};
    std::size_t count_ = 0;
};

} // namespace qorin
