#include "core/ray3.h"

namespace qorin {

std::optional<Ray3> Ray3::fromPoints(const Vect3& from, const Vect3& to)
{
    if (from == to)
        return std::nullopt;
    return Ray3{from, normalised(to - from)};
}

std::optional<Ray3::Crossing> Ray3::intersectSphere(const Vect3& center, float radius) const
{
    const float middle = paramOf(center);
    const float distance = length(pointAt(middle) - center);
    if (radius < distance)
        return std::nullopt;
    const float half = std::sqrt(radius * radius - distance * distance);
    Crossing crossing;
    if (middle + half > 0)
        crossing.far = pointAt(middle + half);
    if (middle - half > 0)
        crossing.near = pointAt(middle - half);
    return crossing;
}

std::optional<Vect3> Segment3::project(const Vect3& point) const
{
    const std::optional<Ray3> line = Ray3::fromPoints(first, second);
    if (!line)
        return std::nullopt;
    const float place = line->paramOf(point);
    if (place < 0 || place > line->paramOf(second))
        return std::nullopt;
    return line->pointAt(place);
}

} // namespace qorin
