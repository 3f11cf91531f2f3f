// The tools that tell the host what the user points at.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makePickPoint();  // "Pick 1,2.5,0"
std::unique_ptr<Activity> makePickObject(); // "PickObject Chair"

// Only runs the scripts of the scene.
std::unique_ptr<Activity> makeStory();

} // namespace qorin
