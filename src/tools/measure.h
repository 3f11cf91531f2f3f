// Draws a line over the picture, and shows how long it is in the scene.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeMeasure();

} // namespace qorin
