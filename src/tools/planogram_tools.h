// The tools that move the parts of a planogram: shelves up and down in their bay, and whole bays. A press on
// a product means the shelf or bay that it belongs to. Where a part would stand in others, it goes back.
#pragma once

#include "tools/activity.h"

namespace qorin {

std::unique_ptr<Activity> makeShelfMove();

// In the row of bays, where it takes another place; or out of it, to stand where it is put.
std::unique_ptr<Activity> makeBayMove();
std::unique_ptr<Activity> makeFreeBayMove();
std::unique_ptr<Activity> makeBayTurn();

} // namespace qorin
