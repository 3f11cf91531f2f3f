// Walks through the scene: sideways the pointer turns the camera, up and down it goes forward and back. With
// Space or the right button held, the camera looks up and down instead.
#pragma once

#include "tools/activity.h"

namespace qorin {

// Follows the ground, goes around what stands in the way, and stops before a wall or an abyss.
std::unique_ptr<Activity> makeWalk();
// Stays at its height, and goes through everything.
std::unique_ptr<Activity> makeFreeWalk();

} // namespace qorin
