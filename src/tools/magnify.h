// Enlarges the picture of a view without perspective: to a frame that the user draws, or by a click.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeMagnify();

} // namespace qorin
