// Objects and instances that are dropped on a scene. Where they fit a hook they hang there, and the setting
// "DragDropMode" says where else they may stand. Then the instance is the current one, and snaps to its
// neighbours.
#pragma once

#include "platform/input_devices.h"
#include "tools/drag_payloads.h"

namespace qorin {

class IQorinView;

// A check only answers whether a drop would do something.
enum class DropMode { Check, Drop };

// At a point of the pane.
bool dropObjectAt(IQorinView& view, const MoveSODAD& payload, PixelPoint point, DropMode mode);

// At a point of the scene: on the nearest hook that fits, or else right there.
bool dropSOPayload(IQorinView& view, const MoveSODAD& payload, const Vect3& place);

// A floor plan may open as one mesh, which holds no instances. Whoever furnishes it sees no reason why a drop
// does nothing: the error log has it.
void explainRefusal(IQorinView& view);

} // namespace qorin
