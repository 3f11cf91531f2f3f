// The bar that tells how much of a download has come. It lies along the upper edge of a frame.
#pragma once

namespace qorin {

class Picture24;

// The fraction is from 0 to 1. A picture that is too small for a bar stays as it is.
void drawProgressBar(Picture24& picture, float fraction);

} // namespace qorin
