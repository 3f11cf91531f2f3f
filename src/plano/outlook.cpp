#include "plano/outlook.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

Vect3 forwardOf(const SO& instance)
{
    const Vect3& depth = instance.getMatrix().linear.x;
    const float extent = std::hypot(depth.x, depth.y);
    return std::abs(depth.y) > 1e-6f * extent ? Vect3{depth.x / extent, depth.y / extent, 0}
                                              : Vect3{depth.x < 0 ? -1.0f : 1.0f, 0, 0};
}

} // namespace

Outlook::Outlook(const SO& item) : forward_(forwardOf(item))
{
    if (!isStraight())
        fromScene_.linear = transposed({forward_, toRight(), {0, 0, 1}});
}

// So closely that the ends of a shelf, seen from there, are where they are.
bool Outlook::isSharedBy(const SO& other) const { return vectorsNear(forwardOf(other), forward_, 0.0005f); }

Box3 Outlook::boxOf(const SO& instance) const
{
    const QorObject* const object = instance.getObject();
    return object ? object->getBox().transformed(instance.getMatrix() * fromScene_) : Box3();
}

float overlapOf(const SO& a, const SO& b)
{
    if (!a.getBox().overlaps(b.getBox(), TouchTolerance))
        return 0;
    return overlapOf(a, b, [](const SO& instance, const Mat4& toFrame) {
        return instance.getObject()->getBox().transformed(instance.getMatrix() * toFrame);
    });
}

float overlapOf(const SO& a, const SO& b, Box3 (*boxOf)(const SO& thing, const Mat4& toFrame))
{
    // Two boxes are apart when they are so along the axes of one of them.
    const auto overlapAlong = [&](const SO& axes) {
        const Mat3& linear = axes.getMatrix().linear;
        Mat4 toAxes;
        toAxes.linear = transposed({normalised(linear.x), normalised(linear.y), normalised(linear.z)});
        const Box3 one = boxOf(a, toAxes), other = boxOf(b, toAxes);
        if (!one.overlaps(other, TouchTolerance))
            return 0.0f;
        const Vect3 shared = smallerOfEach(one.max, other.max) - largerOfEach(one.min, other.min);
        return std::min({shared.x, shared.y, shared.z});
    };
    return std::min(overlapAlong(a), overlapAlong(b));
}

} // namespace qorin
