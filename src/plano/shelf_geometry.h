// Where the parts of a shelf and a bay are, and what is as wide as the bay that it hangs on.
#pragma once

#include "scene/qor_object.h"

namespace qorin {

// From the line on which the products stand to the front edge.
float frontOffset(const SO& shelf);
// From the hook by which a shelf hangs on its bay to its back edge, and to its middle.
float mountBackOffset(const SO& shelf);
float mountSideOffset(const SO& shelf);
float getPegsDepth(const SO& bay);

// The place nearest to this one where the bay allows its shelf.
Vect3 clampShelfZ(const SO& shelf, const Vect3& position);

// Shelf strips, panels and headers, which are made to go from one end to the other.
bool isStretchItem(const QorObject& item);
// Makes an instance as wide as what it hangs on. False when it hangs on nothing.
bool fitWidthToShelf(SO& instance);
// Fits the width of an instance whose catalogue asks for that whenever it is moved.
void applyWidthFlag(SO& instance);
// Makes an instance as wide as what it hangs on, on the user's wish. Nothing happens, and the answer is
// false, when there is no room.
bool fitToBayWidth(SO& instance);

} // namespace qorin
