// Lets a failed comparison of vectors show their components in place of their bytes.
#pragma once

#include "core/vect_math.h"

#include <ostream>

namespace qorin {

inline void PrintTo(Vect2 v, std::ostream* out) { *out << '(' << v.x << ", " << v.y << ')'; }
inline void PrintTo(const Vect3& v, std::ostream* out)
{
    *out << '(' << v.x << ", " << v.y << ", " << v.z << ')';
}

} // namespace qorin
