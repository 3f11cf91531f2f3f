#include "scene/snapping.h"

#include "core/ray3.h"
#include "scene/qor_object.h"

#include <algorithm>

namespace qorin {

namespace {

// Above the plane of a hook, so that the two surfaces do not flicker. Where a unit is a metre, the usual
// height would be seen.
float restingHeight(const SO& instance)
{
    constexpr float Usual = 0.01f, Unseen = 0.005f; // of what the instance is long
    const float size = instance.getBox().largestExtent(), unit = length(instance.getPositionAxes().z);
    return size > 0 && unit > 0 ? std::min(Usual, Unseen * size / unit) : Usual;
}

// Nothing that is so far away counts as near. Hooks can be given such a parameter to be left alone.
constexpr float TooFar = 1e20f;

// The pair with the smallest distance among all that fit; the one met first of several.
template <class Distance>
std::optional<HookPair> nearestPair(const SO& parent, const QorObject& moved, Distance distance)
{
    std::optional<HookPair> best;
    if (!parent.getObject())
        return best;
    for (ParentHookReference& parentHook : parent.getObject()->getParentHooks()) {
        for (ChildHookReference& childHook : moved.getChildHooks()) {
            if (!parent.hooksFit(parentHook, childHook))
                continue;
            const float value = distance(parentHook, childHook);
            if (value < (best ? best->distance : TooFar))
                best = {&parentHook, &childHook, value};
        }
    }
    return best;
}

// Where a thing could come to hang by one of its hooks.
struct Foot {
    Vect3 place;
    float parameter;
};

// What no pair of these hooks is nearer than.
float leastDistance(const std::vector<Foot>& feet, const HookPlaces& hooks, const Vect3& weights)
{
    float least = TooFar;
    for (const Foot& foot : feet) {
        const Vect3 nearest = smallerOfEach(largerOfEach(foot.place, hooks.box.min), hooks.box.max);
        least = std::min(least,
                         length((foot.place - nearest) * weights) + (hooks.leastParameter + foot.parameter));
    }
    return least;
}

// The neighbour with the nearest pair among those that `findPair` answers; the one met first of several.
template <class FindPair>
std::optional<NearestParent> nearestTarget(const QorObject& holder, const QorObject& moved,
                                           const std::vector<Foot>& feet, const Vect3& weights,
                                           const LinkCondition& mayHang, FindPair findPair)
{
    std::optional<NearestParent> nearest;
    const auto look = [&](SO& neighbour, bool isFirst) { // in the list, before the nearest one
        if (neighbour.getObject() == &moved)
            return false;
        const std::optional<HookPair> hooks = findPair(neighbour);
        if (!hooks ||
            (nearest && (isFirst ? hooks->distance > nearest->hooks.distance
                                 : hooks->distance >= nearest->hooks.distance)) ||
            (mayHang && !mayHang(neighbour, moved)))
            return false;
        nearest = {&neighbour, *hooks};
        return true;
    };
    if (holder.getPlacedInstances().size() != holder.getSOs().count()) {
        // Some are not drawn, and have lost their place among the others.
        for (SO& neighbour : holder.getSOs())
            look(neighbour, false);
        return nearest;
    }

    struct Group {
        float leastDistance;
        std::span<const PlacedInstance> neighbours;
    };
    std::vector<Group> groups;
    holder.visitHookGroups([&](const HookPlaces& hooks, std::span<const PlacedInstance> neighbours) {
        if (hooks.box.valid())
            groups.push_back({leastDistance(feet, hooks, weights), neighbours});
    });
    std::sort(groups.begin(), groups.end(),
              [](const Group& a, const Group& b) { return a.leastDistance < b.leastDistance; });
    const PlacedInstance* place = nullptr; // of the nearest one
    for (const Group& group : groups) {
        if (nearest && group.leastDistance > nearest->hooks.distance)
            break;
        for (const PlacedInstance& neighbour : group.neighbours)
            if (look(*neighbour.instance, std::less<>()(&neighbour, place)))
                place = &neighbour;
    }
    return nearest;
}

float parametersOf(const HookReference& a, const HookReference& b)
{
    return a.getParameter() + b.getParameter();
}

} // namespace

std::optional<HookPair> findSnapTarget(const SO& parent, const QorObject& moved, const Vect3& point,
                                       const Vect3& weights)
{
    const Mat4& placement = parent.getMatrix();
    return nearestPair(parent, moved, [&](const HookReference& parentHook, const HookReference& childHook) {
        const Vect3 way = point - parentHook.getPosition() * placement;
        return length(way * weights) + parametersOf(parentHook, childHook);
    });
}

std::optional<HookPair> findSnapTargetInFrame(const SO& parent, const QorObject& moved, const Mat4& frame,
                                              const Vect3& point)
{
    const Vect3 local = point * inverse(frame) * inverse(parent.getMatrix());
    return nearestPair(parent, moved, [&](const HookReference& parentHook, const HookReference&) {
        return length(local * inverse(parentHook.frameMatrix()));
    });
}

std::optional<HookPair> findSnapHooks(const SO& parent, const SO& moved, const Vect3& weights)
{
    if (!moved.getObject())
        return std::nullopt;
    const Mat4 &parentPlace = parent.getMatrix(), &movedPlace = moved.getMatrix();
    return nearestPair(
        parent, *moved.getObject(), [&](const HookReference& parentHook, const HookReference& childHook) {
            const Vect3 way = childHook.getPosition() * movedPlace - parentHook.getPosition() * parentPlace;
            return length(way * weights) + parametersOf(parentHook, childHook);
        });
}

std::optional<NearestParent> findNearestParent(const QorObject& holder, const QorObject& moved,
                                               const Vect3& point, const Vect3& weights,
                                               const LinkCondition& mayHang)
{
    std::vector<Foot> feet;
    for (const ChildHookReference& hook : moved.getChildHooks())
        feet.push_back({point, hook.getParameter()});
    return nearestTarget(holder, moved, feet, weights, mayHang, [&](const SO& neighbour) {
        return findSnapTarget(neighbour, moved, point, weights);
    });
}

bool snapToNearestParent(SO& moved, const Vect3& weights, const LinkCondition& mayHang)
{
    moved.takeOffHook();
    if (!moved.getObject())
        return false;

    std::vector<Foot> feet;
    for (const ChildHookReference& hook : moved.getObject()->getChildHooks())
        feet.push_back({hook.getPosition() * moved.getMatrix(), hook.getParameter()});
    const auto target = nearestTarget(
        moved.getHolder(), *moved.getObject(), feet, weights, mayHang, [&](const SO& neighbour) {
            return neighbour.hangsOn(moved) ? std::nullopt : findSnapHooks(neighbour, moved, weights);
        });
    const Vect3 place = moved.getPosition();
    if (!target || !moved.attachTo(*target->parent, *target->hooks.parentHook, *target->hooks.childHook))
        return false;
    layOnHook(moved, place, true);
    return true;
}

void setPositionAt(SO& instance, const Vect3& point, bool byItsHook)
{
    const HooksAssociation* const hooks = instance.getAssociation();
    if (!hooks) {
        instance.setPosition(point);
        return;
    }
    // The position counts in the frame of the parent hook, and there it is the child hook that it moves.
    Vect3 position = point * inverse(hooks->parent->getMatrix()) * inverse(hooks->parentHook->frameMatrix());
    if (!byItsHook) {
        const Mat4 toHook = instance.getMatrix() * inverse(hooks->parent->getMatrix()) *
                            inverse(hooks->parentHook->frameMatrix());
        position += hooks->childHook->getPosition() * toHook.linear;
    }
    instance.setPosition(position);
}

void layOnHook(SO& instance, const Vect3& point, bool byItsHook)
{
    setPositionAt(instance, point, byItsHook);
    instance.setPosition({instance.getPosition().x, instance.getPosition().y, restingHeight(instance)});
}

namespace {

// Calls `visit` with each neighbour that does not move along.
template <class Visit>
void forEachNeighbour(const SO& moved, std::span<SO* const> companions, Visit visit)
{
    for (const SO& neighbour : moved.getHolder().getSOs())
        if (neighbour.getObject() && !neighbour.hangsOn(moved) &&
            std::none_of(companions.begin(), companions.end(),
                         [&](const SO* companion) { return neighbour.hangsOn(*companion); }))
            visit(*neighbour.getObject(), neighbour.getMatrix());
}

// The shortest of the ways that it is offered; the first of several.
struct ShortestWay {
    void offer(const Vect3& way)
    {
        if (length(way) < (shortest ? length(*shortest) : TooFar))
            shortest = way;
    }
    std::optional<Vect3> shortest;
};

} // namespace

std::optional<Vect3> snapToHotSpots(const SO& moved, float tolerance, std::span<SO* const> companions)
{
    if (!moved.getObject())
        return std::nullopt;
    const List<HotSpot>& movedSpots = moved.getObject()->getHotSpots();

    ShortestWay toSpot;
    forEachNeighbour(moved, companions, [&](const QorObject& object, const Mat4& placement) {
        for (const HotSpot& spot : object.getHotSpots())
            for (const HotSpot& movedSpot : movedSpots)
                if (spot.getClass() == movedSpot.getClass())
                    toSpot.offer(spot.getPosition() * placement -
                                 movedSpot.getPosition() * moved.getMatrix());
    });
    if (toSpot.shortest && length(*toSpot.shortest) <= tolerance)
        return toSpot.shortest;

    ShortestWay toSegment;
    forEachNeighbour(moved, companions, [&](const QorObject& object, const Mat4& placement) {
        for (const HotSegment& segment : object.getHotSegments()) {
            const Segment3 placed{segment.getEnd() * placement, segment.getStart() * placement};
            for (const HotSpot& movedSpot : movedSpots) {
                const Vect3 place = movedSpot.getPosition() * moved.getMatrix();
                const auto foot = placed.project(place);
                if (segment.getClass() == movedSpot.getClass() && foot)
                    toSegment.offer(*foot - place);
            }
        }
    });
    return toSegment.shortest;
}

} // namespace qorin
