// What is dropped on a planogram: see tools/drops.h.
#pragma once

#include "tools/object_drop.h"

namespace qorin {

// On the shelf that is nearest to where the user points; with Shift, products go on pegs. Neighbours give
// way. Where there is no room, everything stays as it was.
bool dropPlanoItem(IQorinView& view, const PlanoItemDAD& item, PixelPoint point, DropMode mode);

// Colours the product there, wherever it stands, and tells the host's database.
bool dropPlanoColor(IQorinView& view, Color24 color, PixelPoint point, DropMode mode);

} // namespace qorin
