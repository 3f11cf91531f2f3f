// Finds the nodes of a list by name, and knows which numbers its numbered names have used. A list makes one
// when it is first searched, and tells it of every node that comes, goes or changes its name.
#pragma once

#include "core/numbered_name.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

namespace qorin {

class Node;

// The nodes of a list whose names differ at most in case. Each knows its place among them, so that one of ten
// thousand equal names leaves as fast as a single one.
struct InListOrder {
    bool operator()(const Node* a, const Node* b) const;
};
using Namesakes = std::set<Node*, InListOrder>;

class NameIndex {
public:
    explicit NameIndex(Node* first);

    void add(Node& node);
    void remove(Node& node);

    // The first node of this name in the order of the list.
    Node* find(std::string_view name, bool exact);

    // The highest number behind `base` among the names, as digits; empty when there is none.
    Str highestNumber(std::string_view base);

    // `base` followed by 1, 2, 3 ...: the first of these that no node is named.
    Str firstFreeName(std::string_view base);

private:
    // What is known of the names that are one base with a number behind it.
    struct Numbers {
        std::map<Str, std::size_t, NumberLess> used; // how many names have this number; never empty
        std::uint64_t firstFree = 1;                 // every number from 1 up to here is taken
    };
    using NumbersByBase = std::unordered_map<Str, Numbers>;

    // Null when no name has this base and a number.
    Numbers* numbersOf(std::string_view base);
    void countNumber(std::string_view name, bool added);

    std::unordered_map<Str, Namesakes> namesakes_; // by name in small letters

    // Gathered at the first question, of all bases at once: whoever copies a scene asks for each of its
    // names.
    std::optional<NumbersByBase> numbers_;
};

} // namespace qorin
