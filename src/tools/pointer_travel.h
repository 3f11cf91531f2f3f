// How far the pointer has gone since a press. The way does not end at the border of the screen: there the
// pointer leaps back to the middle, which nobody sees, since a drag hides it.
#pragma once

#include "core/vect_math.h"
#include "platform/input_devices.h"

namespace qorin {

class PointerTravel {
public:
    // On the screen.
    explicit PointerTravel(PixelPoint press) : last_(press) {}

    // Counts the way to where the pointer is now, or so much of it.
    void follow(PixelPoint pointer, float part = 1);

    // To the right and up.
    Vect2 way;

private:
    PixelPoint last_;
    bool hasLeapt_ = false;
};

} // namespace qorin
