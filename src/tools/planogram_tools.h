// The tools of a planner: he drags products along the shelves, shelves up and down in their bay, and whole
// bays. A press on a product means the shelf or bay that it belongs to, where the tool is for these.
#pragma once

#include "tools/activity.h"

namespace qorin {

// Products and shop tools, several at a time. Neighbours give way; what finds no room goes back. With Control
// copies stay behind.
std::unique_ptr<Activity> makeItemDrag();

std::unique_ptr<Activity> makeShelfMove();

// In the row of bays, where it takes another place; or out of it, to stand where it is put.
std::unique_ptr<Activity> makeBayMove();
std::unique_ptr<Activity> makeFreeBayMove();
std::unique_ptr<Activity> makeBayTurn();

} // namespace qorin
