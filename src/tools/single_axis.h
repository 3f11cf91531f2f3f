// Moves an instance along one of its own axes, or turns it about one. Some of the tools have an axis of their
// own. The others share one that the user chooses by a click on it, while the view shows the axes; see
// ViewInput::getAxis.
#pragma once

#include "tools/activity.h"

namespace qorin {

constexpr int ChosenAxis = -1; // else 0 to 2

std::unique_ptr<Activity> makeAxisMove(int axis);
std::unique_ptr<Activity> makeAxisTurn(int axis);

template <int axis>
std::unique_ptr<Activity> axisMove()
{
    return makeAxisMove(axis);
}

template <int axis>
std::unique_ptr<Activity> axisTurn()
{
    return makeAxisTurn(axis);
}

} // namespace qorin
