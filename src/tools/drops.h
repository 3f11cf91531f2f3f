// What a view does with things that are dropped on it, by the user or by a statement.
//
//     if (drop(view, MaterialDAD(&oak), point, DropMode::Check))
//         showThatItCanBeDropped();
//
// A drop that is refused changes nothing. What belongs to another player is taken where a statement would
// take it: as a material of an instance, and behind the scene.
#pragma once

#include "tools/object_drop.h"

namespace qorin {

// At a point of the pane.
bool drop(IQorinView& view, const DragAndDropAble& payload, PixelPoint point, DropMode mode);

// Whether what it stands for has been deleted.
bool isGone(const DragAndDropAble& payload);

} // namespace qorin
