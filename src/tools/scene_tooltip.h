// What a scene has to say about the place under the pointer.
#pragma once

#include "core/str.h"
#include "platform/input_devices.h"

namespace qorin {

class IQorinView;

// Of the innermost instance there that has a tooltip, or else of the whole scene. Empty when there is none.
// An author who debugs the scene sees which of them it is, and the scripts that the mouse would run here.
Str findTooltip(IQorinView& view, PixelPoint point);

} // namespace qorin
