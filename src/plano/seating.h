// Finds room for an item among its neighbours: whoever is in its way moves aside along the shelf.
//
// Shelves that join at one height are one row, over which products are pushed from bay to bay. A row ends
// where there is a step or a gap, at a shelf that takes only so many products, and at a product that is
// fixed.
#pragma once

#include "scene/qor_object.h"

#include <unordered_map>
#include <vector>

namespace qorin {

// While the user still drags items, they stay in his hand and only their neighbours give way. At the end an
// item gives way itself when its neighbours have no room left, and stands within its row. Or it stays only
// where nobody has to move, which costs the same however many there are.
enum class Seating { MoveItem, KeepItem, MoveNobody };

// How far piles grow through the boards above them, by their lowest items. Nobody makes such a pile any more,
// but files have them: one that is moved or changed may stay so, and grow no further.
using Growths = std::unordered_map<const SO*, float>;
Growths growthsOf(const std::vector<SO*>& items);

// False when there is no room: then things stand in each other, and whoever asked puts them back. `before` is
// from before the items were changed.
bool seatOnShelf(QorObject& planogram, SO& item, Seating seating, const Growths& before = {});
// Seats items of one row that keep their distances: nobody comes between them but where there is room.
bool seatTogether(QorObject& planogram, const std::vector<SO*>& items, Seating seating,
                  const Growths& before = {});

} // namespace qorin
