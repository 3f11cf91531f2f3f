// A four-cornered region of the view that the user edits with the mouse. Corners run counter-clockwise from
// the lower left, in fractions of the view's width and height.
#pragma once

#include "scene/refresher.h"

#include <array>

namespace qorin {

class SelectionBox {
public:
    explicit SelectionBox(Refresher& universe) : universe_(universe) {}

    // From 0 to 3; what is beyond takes the nearest.
    Vect2 getCorner(int index) const;

    // With `keepConvex`, a move that would make a corner flat or turn the box inside out is refused. Answers
    // whether the corner moved.
    bool setCorner(int index, Vect2 position, bool keepConvex);

private:
    bool isConvex() const;

    Refresher& universe_;
    std::array<Vect2, 4> corners_{{{0.2f, 0.2f}, {0.8f, 0.2f}, {0.8f, 0.8f}, {0.2f, 0.8f}}};
};

} // namespace qorin
