// Finds room for an item among its neighbours: whoever is in its way moves aside along the shelf.
#pragma once

#include "objects/qor_object.h"

namespace qorin {

// While the user still drags an item, it stays in his hand and only its neighbours give way. At the end it is
// kept within the length of the shelves and hung on the nearest one.
enum class Seating { MoveItem, KeepItem };

// False when there is no room: the item still stands in another one.
bool seatOnShelf(QorObject& planogram, SO& item, Seating seating);

} // namespace qorin
