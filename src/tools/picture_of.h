// Where a point of the scene is in the picture, and how a direction looks there. In pixels from the middle,
// to the right and up.
//
//     if (const PictureOf corner(view, point); corner.isThere())
//         drawCross(corner.place());
#pragma once

#include "core/vect_math.h"

namespace qorin {

class IQorinView;

class PictureOf {
public:
    PictureOf(IQorinView& view, const Vect3& point);

    // What lies behind the eye is nowhere.
    bool isThere() const { return isParallel_ || seen_.z > 1e-20f; }

    Vect2 place() const { return Vect2{seen_.x, seen_.y} * scale(); }

    // Nothing for a direction that the camera looks along.
    Vect2 wayOf(const Vect3& direction) const;

    // How much farther from the eye a step that way leads, as a part of the point's own distance. Without
    // perspective nothing comes of it.
    float growthOf(const Vect3& direction) const;

private:
    float scale() const { return isParallel_ ? factor_ : factor_ / seen_.z; }

    const Mat4 toCamera_;
    const Vect3 seen_;
    const bool isParallel_;
    const float factor_;
};

} // namespace qorin
