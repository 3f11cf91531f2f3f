// Takes a colour out of the picture and carries it to a product of a planogram.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeColorPipette();

} // namespace qorin
