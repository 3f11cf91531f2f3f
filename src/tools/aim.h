// Turns an instance towards a point of the scene. A click selects the instance, and the next one says the
// point; or a drag does, and the instance follows the pointer.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeAim();

} // namespace qorin
