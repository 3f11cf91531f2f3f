// What throws a shadow, as the planes between which a ray has to pass.
#pragma once

#include "render/kernels/vectors.h"

namespace qorin::QORIN_LEVEL {

// Beyond is where the product with the normal comes to no less than `least`.
struct ShadowPlane {
    Vector<float> normal;
    float least;

    I8 isBeyond(const Vector<F8>& place) const { return dot(place, normal) >= least; }
};

// What a ray has to pass to be in the shadow of a face, or of a box as a whole.
struct ShadowFace {
    // A face has four edges and two ends, see findEnds. A box has six edges, and up to two of its sides
    // count.
    alignas(32) ShadowPlane edges[6];
    ShadowPlane sides[2]; // the same twice for a face
    bool isBox;
    float width; // only where it is wanted
};

} // namespace qorin::QORIN_LEVEL
