// Where all that stands in a planogram is, to put it back when a drag does not end well. Whatever has gone
// meanwhile stays away.
#pragma once

#include "objects/qor_object.h"

#include <vector>

namespace qorin {

class ItemPlaces {
public:
    explicit ItemPlaces(const QorObject& planogram);

    // Touches only what is somewhere else now.
    void putBack() const;

private:
    struct Place {
        explicit Place(SO& item);
        bool isKept() const;
        void hangAgain() const;

        NodeWatch<SO> instance, parent;
        NodeWatch<ParentHookReference> parentHook;
        NodeWatch<ChildHookReference> childHook;
        Vect3 position, orientation, scales;
    };
    std::vector<Place> places_; // each after the one that it hangs on
};

} // namespace qorin
