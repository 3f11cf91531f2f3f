#include "scene/selection_box.h"

#include <algorithm>

namespace qorin {

namespace {

// The sine of the flattest and the sharpest angle that a corner may have, about 11.5 degrees from either.
constexpr float LowestTurn = 0.2f;

std::size_t cornerIndex(int index) { return static_cast<std::size_t>(std::clamp(index, 0, 3)); }

} // namespace

Vect2 SelectionBox::getCorner(int index) const { return corners_[cornerIndex(index)]; }

bool SelectionBox::setCorner(int index, Vect2 position, bool keepConvex)
{
    Vect2& corner = corners_[cornerIndex(index)];
    const Vect2 before = corner;
    if (!store(corner, position))
        return false;
    if (keepConvex && !isConvex()) {
        corner = before;
        return false;
    }
    universe_.touch();
    return true;
}

bool SelectionBox::isConvex() const
{
    for (std::size_t i = 0; i < 4; ++i) {
        const Vect2 toNext = normalised(corners_[(i + 1) % 4] - corners_[i]);
        const Vect2 toPrevious = normalised(corners_[(i + 3) % 4] - corners_[i]);
        if (cross(toNext, toPrevious) < LowestTurn)
            return false;
    }
    return true;
}

} // namespace qorin
