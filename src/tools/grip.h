// Where a user holds a thing that moves in a plane, and how that plane lies for him.
//
// Who looks along a plane cannot tell one place in it from the next: a pixel there is worth any distance. And
// above the eye, a way towards the user leads up in the picture. So a thing on a floor is held where it
// stands, and a plane that is seen too flat leans towards the eye.
#pragma once

#include "core/vect_math.h"

namespace qorin {

class IQorinView;
class SO;

struct Grip {
    Vect3 point;
    Vect3 ahead, rise; // how the plane rises for each step away from the eye

    // Where a way in the plane seems to lead.
    Vect3 lean(const Vect3& way) const { return way + rise * dot(way, ahead); }
};

// For an instance that is pressed there and moves along two directions, or one when the other is nothing.
Grip findGrip(IQorinView& view, const Vect3& pressed, const SO& instance, const Vect3& first,
              const Vect3& second);

} // namespace qorin
