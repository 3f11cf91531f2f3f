// Where parts of a planogram are, to put them back. Whatever has gone meanwhile stays away.
#pragma once

#include "scene/qor_object.h"

#include <optional>
#include <unordered_map>
#include <vector>

namespace qorin {

class ItemPlaces {
public:
    ItemPlaces() = default;
    // Of parts that somebody has in his hand, and of all that hangs on them.
    ItemPlaces(const std::vector<SO*>& inHand, const std::vector<SO*>& withAllOn);

    // Each after the one that it hangs on, unless that one never moves. Who is known already keeps the place
    // that he had then.
    void note(const std::vector<SO*>& items);

    // Touches only what is somewhere else now.
    void putBack();

    // Between these two, others may move them as well, but for those in the hand: who stands elsewhere by
    // then has his place there.
    void pause();
    void resume();

    // Who has come back to where he was gets the same numbers, too, in place of those that rounding and his
    // hook have left him: nobody could see that they are others.
    void tidy() const;

private:
    struct Place {
        explicit Place(SO& item);
        bool isKept() const;
        bool hangsAsBefore() const;
        bool canHangAsBefore() const;
        bool looksKept() const;
        void hangAgain() const;

        NodeWatch<SO> instance, parent;
        NodeWatch<ParentHookReference> parentHook;
        NodeWatch<ChildHookReference> childHook;
        int hookClass = 0;
        Vect3 position, orientation, scales;
        float size;
        Mat4 frame;       // whatever it hangs on
        Mat4 parentFrame; // in which the numbers count
        bool hangs;
        bool isInHand = false;
        std::optional<Mat4> atPause; // where it was when that began
    };
    std::vector<Place> places_;
    std::unordered_map<const SO*, std::size_t> known_;
};

} // namespace qorin
