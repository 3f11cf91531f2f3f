// Shows the selection box of the scene, and moves its corners.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeSelectionBoxTool();

} // namespace qorin
