// Makes the letters on a planogram larger and smaller. A click brings back their own size.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeFontSize();

} // namespace qorin
