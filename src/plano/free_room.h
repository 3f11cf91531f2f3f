// Where the parts of a planogram can go without standing in others: shelves in their bay, and whole bays.
#pragma once

#include "core/range.h"
#include "core/vect_math.h"
#include "plano/seating.h"
#include "plano/working_sets.h"

#include <map>
#include <set>
#include <utility>

namespace qorin {

class QorObject;
class SO;

// How far down (below 0) and up a shelf can go before it, or what stands on it, meets something else in its
// bay.
Range freeWayOf(const SO& shelf);

// Hangs a new shelf, which hangs on nothing yet, on the nearest bay, with its underside at a height. The next
// bays make room when it is wider than that one. False when there is no bay, or something is in the way.
bool hangShelf(SO& shelf, float height);

// Pairs that stand in each other.
using Clashes = std::set<std::pair<const SO*, const SO*>>;

// Also of their products. A bay that is turned counts as it stands.
Clashes findBaysInEachOther(const QorObject& planogram);

// The shelves and backs that a product touches, as they are seen from there.
using Footing = std::map<const SO*, Box3>;
using Footings = std::map<const SO*, Footing>;

// Bays before they are moved. What is in each other then, or has no room on its shelf, may stay so, as a file
// may have it.
struct BaysBefore {
    explicit BaysBefore(const QorObject& planogram);

    WorkSOs all;
    Clashes inEachOther;
    // Of piles that reach over the ends of their shelves.
    Footings footings;
    Growths growths;
};

// Puts the bays side by side. False, and all is as it was, when a product has no room then, or when bays
// stand in each other that did not do so before.
bool lineUpWithProducts(QorObject& planogram, const BaysBefore& before);
bool lineUpWithProducts(QorObject& planogram);

// Takes bays into the row that have come since, and stand behind all. Where something is in their way, as a
// bay that the user has turned out of the row, they stay where they are and stand free.
void lineUpNewBays(QorObject& planogram, const BaysBefore& before);

// A shelf before it changes, to find out afterwards whether it can stay so:
//
//     const ShelfBefore before(shelf);
//     shelf.setPosition(...);
//     return before.settle(shelf);
class ShelfBefore {
public:
    explicit ShelfBefore(const SO& shelf);

    // The next bays make room for a shelf that reaches over the side of its own one, and come back. False
    // when it stands in something else, or something that it carries does: then whoever asked puts all back.
    // What has been in each other before may stay so, as a file may have it. And a board may be tilted into
    // others and into a tall product, as one would drop that there.
    bool settle(SO& shelf) const;

private:
    const Range width_;
    const Vect3 orientation_;
    const Clashes clashes_;
    const BaysBefore bays_;
};

// Puts a shelf somewhere else in its bay. False, and all is as it was, when it cannot stay there.
bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation);

} // namespace qorin
