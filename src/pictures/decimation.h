// Smaller copies of pictures. Every pixel of the source counts in exactly one pixel of the copy, which
// becomes the average of those that it received.
#pragma once

#include "pictures/true_picture.h"

namespace qorin {

// Large pictures are reduced by all workers at once. The size has at least one pixel, and no side longer than
// the source's.
std::unique_ptr<TruePicture> decimatePicture(const ConstPixelView& source, PictureSize size);

// The size itself where it keeps to the limits, else a whole fraction of it: a half, a third, ... Up to 2.25
// times `maxPixels` is let through, since a half would be further off.
PictureSize sizeWithinLimits(PictureSize size, std::int64_t maxPixels);

} // namespace qorin
