// Where the parts of a planogram can go without standing in others: shelves in their bay, and whole bays.
#pragma once

#include "core/range.h"
#include "core/vect_math.h"

namespace qorin {

class QorObject;
class SO;

// How far down (below 0) and up a shelf can go before it, or what stands on it, meets something else in its
// bay.
Range freeWayOf(const SO& shelf);

// How many pairs of bays stand in each other. A bay that is turned counts as it stands.
int countBaysInEachOther(const QorObject& planogram);

// Whether no product that a shelf or bay carries stands in one that it does not carry.
bool carriesFreely(const SO& part);

// Whether a shelf lies between products that stand on each other, or carries some that grow through another.
bool isInPiles(const SO& shelf);

// A product may stand on two shelves that join. When these come apart, it has to find room again. False when
// there is none.
bool seatOverhanging(QorObject& planogram);

// Puts the bays side by side, and a shelf somewhere else in its bay. False, and all is as it was, when a
// product has no room then.
bool lineUpWithProducts(QorObject& planogram);
bool moveShelf(SO& shelf, const Vect3& position, const Vect3& orientation);

} // namespace qorin
