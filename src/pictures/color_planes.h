// The three planes that the picture codec keeps in place of red, green and blue: the brightness, which the
// eye is particular about, and two differences that are small in most pictures.
#pragma once

#include "pictures/block_transform.h"
#include "pictures/pixel_view.h"

#include <array>

namespace qorin {

// 8 x 8 pixels, plane by plane.
using PlaneBlocks = std::array<Block, 3>;

// The pixels whose lowest left corner is (x, y). Beyond the edges of the picture its last column and row go
// on.
void rgbToPlanes(const ConstPixelView& picture, int x, int y, PlaneBlocks& planes);

// What lies beyond the edges is dropped, except that the picture's top row is taken from the top row of the
// block.
void planesToRgb(const PlaneBlocks& planes, const PixelView& picture, int x, int y);

} // namespace qorin
