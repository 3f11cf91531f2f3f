#include "plano/outlook.h"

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
    return instance.getObject()->getBox().transformed(instance.getMatrix() * fromScene_);
}

bool collide(const SO& a, const SO& b)
{
    const auto overlapSeenFrom = [&](const SO& viewer) {
        const Outlook outlook(viewer);
        return outlook.boxOf(a).overlaps(outlook.boxOf(b), TouchTolerance);
    };
    return overlapSeenFrom(a) && overlapSeenFrom(b);
}

} // namespace qorin
