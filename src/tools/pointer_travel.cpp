#include "tools/pointer_travel.h"

namespace qorin {

namespace {

// At the border a pointer cannot go on.
int awayFromBorder(int position, int length)
{
    return position > 0 && position < length - 1 ? position : length / 2;
}

} // namespace

void PointerTravel::follow(PixelPoint pointer, float part)
{
    InputDevices& devices = inputDevices();
    // An event may be older than the leap.
    if (hasLeapt_)
        pointer = devices.pointer();
    if (pointer == last_)
        return;
    way += Vect2{static_cast<float>(pointer.x - last_.x), static_cast<float>(last_.y - pointer.y)} * part;

    const PixelPoint screen = devices.screenSize(),
                     target{awayFromBorder(pointer.x, screen.x), awayFromBorder(pointer.y, screen.y)};
    const bool leaps = target != pointer && devices.movePointer(target);
    hasLeapt_ |= leaps;
    last_ = leaps ? target : pointer;
}

} // namespace qorin
