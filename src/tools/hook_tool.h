// A click on a surface of the scene makes a hook there, on which others can hang.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeHookTool();

} // namespace qorin
