// Where all that stands in a planogram is, to put it back when a change does not end well. Whatever has gone
// meanwhile stays away.
//
//     const ItemPlaces places(planogram);
//     for (SO* const item : items)
//         item->setPosition(...);
//     return places.seat(items);
#pragma once

#include "plano/seating.h"
#include "scene/qor_object.h"

#include <vector>

namespace qorin {

class ItemPlaces {
public:
    explicit ItemPlaces(QorObject& planogram);
    // Only some of them, each after the one that it hangs on.
    ItemPlaces(QorObject& planogram, const std::vector<SO*>& only);

    // Touches only what is somewhere else now.
    void putBack() const;

    // Items that were moved together hang on the nearest shelves, and find room there. False when one of them
    // has none; then everything is back in its place.
    bool seat(const std::vector<SO*>& items, const Growths& before = {}) const;

    // Who has come back to where he was gets the same numbers, too, in place of those that rounding and his
    // hook have left him: nobody could see that they are others.
    void tidy() const;

private:
    struct Place {
        explicit Place(SO& item);
        bool isKept() const;
        bool hangsAsBefore() const;
        bool looksKept() const;
        void hangAgain() const;

        NodeWatch<SO> instance, parent;
        NodeWatch<ParentHookReference> parentHook;
        NodeWatch<ChildHookReference> childHook;
        int hookClass = 0;
        Vect3 position, orientation, scales;
        Mat4 frame; // whatever it hangs on
        bool hangs;
    };
    const NodeWatch<QorObject> planogram_;
    std::vector<Place> places_; // each after the one that it hangs on
};

} // namespace qorin
