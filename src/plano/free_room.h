// Where the parts of a planogram can go without standing in others: shelves in their bay, and whole bays.
#pragma once

#include "core/range.h"

namespace qorin {

class QorObject;
class SO;

// How far down (below 0) and up a shelf can go before it, or what stands on it, meets something else in its
// bay.
Range freeWayOf(const SO& shelf);

// Pairs of them. A bay that is turned counts as it stands.
int countBaysInEachOther(const QorObject& planogram);

} // namespace qorin
