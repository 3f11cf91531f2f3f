// Moves an instance along one of its own axes, or turns it about one. While the view shows the axes, a click
// on one chooses it, for both tools; see ViewInput::getAxis.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeSingleAxisMove();
std::unique_ptr<Activity> makeSpin();

} // namespace qorin
