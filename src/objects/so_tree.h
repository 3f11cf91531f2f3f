// The instances in an object as a binary tree of boxes, so that a walk can leave out whole groups that are
// not in sight. An object keeps its tree until something in it changes.
#pragma once

#include "core/box3.h"

#include <span>
#include <vector>

namespace qorin {

class QorObject;
class SO;

class SOTree {
public:
    struct Node {
        // A leaf has an instance, and nothing of what follows.
        const SO* instance = nullptr;

        Box3 box; // around all instances below
        // Instances on the side to which the normal points are below the first child, the others below the
        // second.
        Vect3 normal;
        float distance = 0;
        std::size_t first = 0, second = 0;
        bool testBox = false; // enough is below here for a look at the box to pay
    };

    explicit SOTree(const QorObject& object);

    bool isEmpty() const { return nodes_.empty(); }
    const Node& root() const { return nodes_.back(); }
    const Node& operator[](std::size_t index) const { return nodes_[index]; }

private:
    struct Entry {
        const SO* instance;
        Box3 box;
    };
    struct Built {
        std::size_t node;
        int untested; // how many tested boxes or leaves are below without a test above them
    };
    Built build(std::span<Entry> entries);

    std::vector<Node> nodes_; // children come before their parents
};

} // namespace qorin
