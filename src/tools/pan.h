// Moves the camera so that what is pressed on follows the pointer.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makePan();

} // namespace qorin
