// Changes where something is: now, at rest and in every frame of its animation.
//
// What moves a thing with all around it, or gives it another place to count from, changes its position, its
// orientation and its scales together, and each of these may have keys at frames of its own. So what the
// thing does is looked at frame by frame. It keeps its keys, and gets more where a straight line between
// those would lead it astray: a wheel that turns is turned along another axis afterwards.
#pragma once

#include "platform/work_limit.h"
#include "scene/anim_value.h"

#include <functional>

namespace qorin {

struct Placement {
    Vect3 position, orientation, scales{1, 1, 1}; // frame angles
};

struct AnimatedPlacement {
    AnimValue &position, &orientation, &scales;

    Placement get() const { return {position.get(), orientation.get(), scales.get()}; }
    bool hasKeys() const { return position.getTrack() || orientation.getTrack() || scales.getTrack(); }
};

using PlacementChange = std::function<Placement(const Placement&)>;

// The animation is that of the scene. What the thing counts from may be elsewhere at rest: then the value at
// rest changes in a way of its own. Without a limit, frames between keys are not looked at: none need be
// while nothing is turned.
void changeWithKeys(const AnimatedPlacement& place, QorAnimation& animation, const PlacementChange& change,
                    const PlacementChange& changeAtRest, const WorkLimit* limit = nullptr);

// Of a thing as a whole: it is enlarged around the origin, then turned, then moved.
struct Movement {
    float factor = 1;
    Mat3 turn{};
    Vect3 way{};

    bool isTurn() const { return turn != Mat3(); }
    Mat4 matrix() const { return {turn * factor, way}; }
    Vect3 turned(const Vect3& frameAngles) const;
};

// By 90 degrees, free of rounding.
Movement quarterTurn(int axis);

} // namespace qorin
