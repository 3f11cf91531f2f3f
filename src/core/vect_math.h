// Vectors.
#pragma once

namespace qorin {

struct Vect2 {
    float x = 0, y = 0;
};

struct alignas(16) Vect3 {
    float x = 0, y = 0, z = 0, w = 0;
};

} // namespace qorin
