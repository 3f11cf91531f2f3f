// Makes the perspective stronger or weaker: the camera goes nearer to what is pressed on, or away from it,
// and its focal length changes so that this keeps its size in the picture.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeSmartPerspective();

} // namespace qorin
