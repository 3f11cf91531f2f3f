// Finds out which objects nothing keeps alive any more, and destroys them.
//
// Every object that lives by links alone remembers one of them, its keeper. The owner of that link has a
// keeper too, or a root, and so on: the keepers form trees, and whoever follows them upwards ends at an
// object with a root. So letting go costs nothing unless it was the keeper that let go, or the last root of
// an object without one. Then another keeper is looked for among the links to the object.
//
// A link will do when its owner does not depend on the object itself. Ranks answer that without a walk most
// of the time: a keeper's owner always has a lower rank than what it keeps. If all owners depend on the
// object, their own owners are asked, and so on. When none is found, everything that was visited on the way
// holds only itself, and goes together: a ring of 10,000 objects is visited once and not 10,000 times.
//
// What may have to go waits in a queue, so that nothing recurses as deep as the objects hang together.
#pragma once

#include "core/obj.h"

#include <vector>

namespace qorin {

class Collector {
public:
    static Collector& instance();

    // Something let go of the object.
    void letGo(Obj& object);

    // A root of the object has come or gone, or a link to it has come.
    void rootAdded(const Obj& object) { rescued_ += isCondemned(object); }
    void rootRemoved(const Obj& object) { rescued_ -= isCondemned(object); }
    void linkAdded(const Obj& object);

    void pause() { ++pauses_; }
    void resume();

private:
    // An object that keeps the one before it, through `link`, and depends on it.
    struct Visited {
        Obj* object;
        Reference* link;
        std::size_t before;
    };

    bool isKept(Obj& object);
    bool findKeeper(Obj& object);

    // Whether the keepers above the owner lead to the object.
    bool dependsOn(Obj& owner, const Obj& object) const;

    // The link keeps the object visited at that place, and so everybody on the way back to the first.
    static void keepThrough(Reference& link, const std::vector<Visited>& visited, std::size_t at);

    void condemn(const std::vector<Visited>& visited);
    bool isCondemned(const Obj& object) const { return condemned_ != 0 && object.visited_ == condemned_; }

    Ring<Obj, Collector> queue_;
    int pauses_ = 0;

    std::uint64_t visit_ = 0;

    // The visit that found nothing but objects that hold only one another; 0 when there are none. They are at
    // the front of the queue, so that no other visit comes before the last of them has gone. `rescued_`
    // counts the roots that they have got since.
    std::uint64_t condemned_ = 0;
    int rescued_ = 0;
};

} // namespace qorin
