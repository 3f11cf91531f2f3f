// Where something that the user drags comes to rest: the hook by which it should hang on another instance,
// and the hot spot or segment of a neighbour that it snaps to.
//
// Distances are weighted for each axis; a weight of 0 leaves an axis out. The hooks' own parameters are
// added.
#pragma once

#include "scene/so.h"

#include <functional>
#include <optional>
#include <span>

namespace qorin {

struct HookPair {
    ParentHookReference* parentHook;
    ChildHookReference* childHook;
    float distance;
};

// The parent hook of `parent` nearest to a point of the holder that fits a child hook of `moved`.
std::optional<HookPair> findSnapTarget(const SO& parent, const QorObject& moved, const Vect3& point,
                                       const Vect3& weights);

// The fitting parent hook that is nearest to a point by the distance within the hook's own frame. `frame`
// leads from the holder to where the point is given.
std::optional<HookPair> findSnapTargetInFrame(const SO& parent, const QorObject& moved, const Mat4& frame,
                                              const Vect3& point);

// The pair of fitting hooks that are nearest to each other as the two instances stand.
std::optional<HookPair> findSnapHooks(const SO& parent, const SO& moved, const Vect3& weights);

// The neighbour by whose hook a new instance would hang, were it dropped at a point. `mayHang` can rule one
// out.
using LinkCondition = std::function<bool(const SO& parent, const QorObject& moved)>;
struct NearestParent {
    SO* parent;
    HookPair hooks;
};
std::optional<NearestParent> findNearestParent(const QorObject& holder, const QorObject& moved,
                                               const Vect3& point, const Vect3& weights,
                                               const LinkCondition& mayHang = {});

// Hangs an instance on the neighbour with the nearest fitting hook, and lays it on that hook's plane.
// Answers whether it hangs now; otherwise it stays in its place and hangs on nothing.
bool snapToNearestParent(SO& moved, const Vect3& weights, const LinkCondition& mayHang = {});

// Puts an instance at a point of its holder, also when it hangs on another one. With `byItsHook`, its child
// hook comes to lie there.
void setPositionAt(SO& instance, const Vect3& point, bool byItsHook);

// Puts an instance that hangs on another one at a point of its holder, and then onto the plane of its hook.
void layOnHook(SO& instance, const Vect3& point, bool byItsHook);

// How `moved` has to be shifted for one of its hot spots to meet one of a neighbour, or else to lie on a hot
// segment. The tolerance counts for the spots only. Companions that are moved along are no neighbours.
std::optional<Vect3> snapToHotSpots(const SO& moved, float tolerance, std::span<SO* const> companions = {});

} // namespace qorin
