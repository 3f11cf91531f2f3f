// What went wrong where nobody stood to catch it: in a job, a timer, an event of the pane. Players take it
// into their logs.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

// Keeps what the trace tells from now on. The first call counts.
void collectFailures();

// All since the last call, from every thread.
std::vector<Str> takeFailures();

} // namespace qorin
