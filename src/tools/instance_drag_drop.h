// Carries an instance through the picture to where it is dropped: see tools/object_drop.h.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeInstanceDragDrop();

} // namespace qorin
