// Drags products and shop tools along the shelves and from one to another, several at a time. Neighbours make
// room; when one of the items finds none, everything goes back. With Control copies stay behind.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeItemTool();
// Changes the size of an instance. In planogram mode it takes items only.
std::unique_ptr<Activity> makeSizing();

} // namespace qorin
