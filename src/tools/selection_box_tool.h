// Shows the selection box of the scene, and moves its corners.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeSelectionBoxTool();

// For as long as another tool asks for it. A scene without a box gets none.
void showSelectionBox(IQorinView& view);

} // namespace qorin
