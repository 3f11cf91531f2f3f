// The tools that change the work lighting: how bright it is, and where its first light comes from. A click
// puts back what a plain one has.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeWorkBrightness(); // darker to the right and up
std::unique_ptr<Activity> makeWorkLightOrbit();

} // namespace qorin
