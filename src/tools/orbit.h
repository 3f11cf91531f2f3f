// Turns the camera around a point of the scene, which stays where it is in the picture.
#pragma once

#include "tools/activity.h"

namespace qorin {

// Around what the player's settings say: what lies under the press, a fixed point, or the middle of all.
std::unique_ptr<Activity> makeOrbit();
// Always around the middle.
std::unique_ptr<Activity> makeOrbitCenter();

} // namespace qorin
