// How strong the depth of a stereo picture is. A click brings back what suits most people.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeEyesSeparation();

} // namespace qorin
