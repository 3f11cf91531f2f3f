#include "core/vect_math.h"

#include "core/angles.h"
#include "core/trace.h"

namespace qorin {

Polar toPolar(Vect2 v)
{
    const bool down = v.x == 0 && v.y <= 0;
    return {length(v), down ? 1.5f * Pi : wrapAngle(std::atan2(v.y, v.x))};
}

Vect2 fromPolar(Polar polar)
{
    return {polar.length * std::cos(polar.angle), polar.length * std::sin(polar.angle)};
}

Vect3 perpendicularVector(const Vect3& v)
{
    return normalised(std::abs(v.y) > std::abs(v.z) ? Vect3{-v.y, v.x, 0} : Vect3{v.z, 0, -v.x});
}

Mat3 rotationX(float angle)
{
    const float c = std::cos(angle), s = std::sin(angle);
    return {{1, 0, 0}, {0, c, s}, {0, -s, c}};
}

Mat3 rotationY(float angle)
{
    const float c = std::cos(angle), s = std::sin(angle);
    return {{c, 0, -s}, {0, 1, 0}, {s, 0, c}};
}

Mat3 rotationZ(float angle)
{
    const float c = std::cos(angle), s = std::sin(angle);
    return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}};
}

Mat3 rotationAbout(int axis, float angle)
{
    if (axis < 0 || axis > 2)
        traceMessage("VectMath, InitRotMat: axe invalide");
    return axis == 1 ? rotationY(angle) : axis == 2 ? rotationZ(angle) : rotationX(angle);
}

} // namespace qorin
