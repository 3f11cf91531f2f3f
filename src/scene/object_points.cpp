// The hooks, hot spots and hot segments of an object.
#include "scene/qor_object.h"

namespace qorin {

template <class Point>
Point& QorObject::addPoint(List<Point>& points, const Point* model)
{
    auto point = std::make_unique<Point>();
    if (model)
        *point = *model;
    point->setParent(this);
    touch();
    return points.addTail(std::move(point));
}

ParentHookReference& QorObject::newParentHook(const ParentHookReference* model)
{
    return addPoint(parentHooks_, model);
}

ChildHookReference& QorObject::newChildHook(const ChildHookReference* model)
{
    return addPoint(childHooks_, model);
}

HotSpot& QorObject::newHotSpot(const HotSpot* model) { return addPoint(hotSpots_, model); }

HotSegment& QorObject::newHotSegment(const HotSegment* model) { return addPoint(hotSegments_, model); }

void QorObject::removePoint(ObjectPoint& point)
{
    for (SO* instance : point.usersAs<SO>())
        instance->detachFromParent();
    renameItem(point, {});
    if (parentHooks_.contains(point))
        parentHooks_.remove(static_cast<ParentHookReference&>(point));
    else if (childHooks_.contains(point))
        childHooks_.remove(static_cast<ChildHookReference&>(point));
    else if (hotSpots_.contains(point))
        hotSpots_.remove(static_cast<HotSpot&>(point));
    else
        hotSegments_.remove(static_cast<HotSegment&>(point));
    touch();
}

void QorObject::clearHooks()
{
    const auto removeAll = [this](auto& points) {
        while (auto* const point = points.getLast())
            removePoint(*point);
    };
    removeAll(hotSpots_);
    removeAll(hotSegments_);
    removeAll(parentHooks_);
    removeAll(childHooks_);
}

namespace {

template <class Hook>
Hook* findClass(const List<Hook>& hooks, int hookClass)
{
    for (Hook& hook : hooks)
        if (hook.getClass() == hookClass)
            return &hook;
    return nullptr;
}

} // namespace

ParentHookReference* QorObject::findParentHook(int hookClass) const
{
    return findClass(parentHooks_, hookClass);
}

ChildHookReference* QorObject::findChildHook(int hookClass) const
{
    return findClass(childHooks_, hookClass);
}

ParentHookReference& QorObject::addParentHook(int hookClass, const Vect3& position, const Vect3& orientation,
                                              bool exclusive)
{
    ParentHookReference& hook = newParentHook();
    hook.setClass(hookClass);
    hook.setPosition(position);
    hook.setOrientation(orientation);
    hook.setExclusive(exclusive);
    return hook;
}

ChildHookReference& QorObject::addChildHook(int hookClass, const Vect3& position, const Vect3& orientation,
                                            bool xMoves, bool yMoves)
{
    ChildHookReference& hook = newChildHook();
    hook.setClass(hookClass);
    hook.setPosition(position);
    hook.setOrientation(orientation);
    hook.setXMoves(xMoves);
    hook.setYMoves(yMoves);
    return hook;
}

HotSpot* QorObject::findHotSpotNear(const Vect3& point, float radius) const
{
    for (HotSpot& spot : hotSpots_)
        if (length(spot.getPosition() - point) <= radius)
            return &spot;
    return nullptr;
}

HotSegment* QorObject::findHotSegmentNear(const Vect3& a, const Vect3& b, float radius) const
{
    const auto joins = [radius](const HotSegment& segment, const Vect3& start, const Vect3& end) {
        return length(segment.getStart() - start) <= radius && length(segment.getEnd() - end) <= radius;
    };
    for (HotSegment& segment : hotSegments_)
        if (joins(segment, a, b) || joins(segment, b, a))
            return &segment;
    return nullptr;
}

} // namespace qorin
