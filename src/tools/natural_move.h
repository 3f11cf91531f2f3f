// Goes towards what is pressed on, the slower the nearer it comes, and backs away from it. A camera without
// perspective enlarges the picture instead, and slides there meanwhile.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeNaturalMove();

} // namespace qorin
