// Flies to where the camera looks, and turns it towards the pointer. With the right button held, the pointer
// sets the speed instead; backwards, too.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeFly();

} // namespace qorin
