// Which objects of a universe hold something of a certain name: an instance, a hook, a hot spot or a hot
// segment. A statement names such an item alone, whatever object it is in, and a scene has thousands of both.
#pragma once

#include "core/str.h"

#include <map>
#include <unordered_map>

namespace qorin {

class QorObject;

class ItemNames {
public:
    // Each item is added by its name when it comes into the universe, and removed when it goes. An empty
    // name is left out.
    void add(const Str& name, QorObject& holder);
    void remove(const Str& name, QorObject& holder);

    struct InListOrder {
        bool operator()(const QorObject* a, const QorObject* b) const;
    };
    using Holders = std::map<QorObject*, std::size_t, InListOrder>; // with the number of their items
    const Holders& getHolders(const Str& name) const;

private:
    std::unordered_map<Str, Holders> holders_;
};

} // namespace qorin
