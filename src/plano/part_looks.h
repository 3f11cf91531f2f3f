// What parts of a planogram look like, to give it back to them: which object each one shows, and of that
// object what it says of itself, how it hangs, and which product it holds in which size.
#pragma once

#include "plano/mounting.h"

#include <unordered_set>
#include <utility>
#include <vector>

namespace qorin {

class PartLooks {
public:
    // Before they change.
    void note(const std::vector<SO*>& parts);

    // What was made for the change goes.
    void putBack() const;

    // They look otherwise now. What they have shown before goes where nobody else shows it.
    void keepChange() const;

private:
    struct Look {
        explicit Look(QorObject& part);
        void putBack() const;
        void putProductBack() const;

        NodeWatch<QorObject> object, product;
        Str properties;
        Mount mount;
        bool isStackable;
        std::vector<std::pair<NodeWatch<SO>, Vect3>> scales; // of what it is made of
    };
    void noteObject(QorObject& object);

    std::vector<std::pair<NodeWatch<SO>, NodeWatch<QorObject>>> shown_;
    std::vector<Look> looks_;
    std::unordered_set<const QorObject*> known_;
};

} // namespace qorin
