// Cuts away what is near the camera, to look inside: a drag moves the cut, and a click takes away the surface
// that is clicked on.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeClipPlane();

} // namespace qorin
