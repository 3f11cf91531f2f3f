// Pictures as Qt sees them.
#pragma once

#include "pictures/pixel_view.h"

#include <QImage>

namespace qorin {

// A Picture24 is taken as it lies in memory, which must stay for as long as the image; anything else is
// copied. `copy()` of the result always stands alone.
QImage toQImage(const ConstPixelView& picture);

} // namespace qorin
