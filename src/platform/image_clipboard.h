// Pictures on the desktop's clipboard.
#pragma once

#include "pictures/pixel_view.h"

namespace qorin {

// Copies the pixels; other programs get them in whatever form they ask for. Nothing happens without a
// desktop.
void copyToClipboard(const ConstPixelView& picture);

} // namespace qorin
