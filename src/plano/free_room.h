// Where a shelf can go in its bay.
#pragma once

#include "core/range.h"
#include "core/vect_math.h"

namespace qorin {

class SO;

// How far down (below 0) and up a shelf can go before it, or what stands on it, meets something else in its
// bay.
Range freeWayOf(const SO& shelf);

// Each answers false, and all is as it was, when there is no room.

// Hangs a new shelf, which hangs on nothing yet, on the nearest bay, with its underside at a height. The next
// bays make room when it is wider than that one.
bool hangShelf(SO& shelf, float height);
// Puts a shelf somewhere else in its bay.
bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation);

} // namespace qorin
