// Pulses an event at a steady rate for as long as the timer exists. Each beat has its own moment, so they do
// not drift when one of them comes late. The event must outlive the timer.
#pragma once

#include "os/event.h"
#include "os/thread.h"

#include <chrono>

namespace qorin {

class ClockTimer {
public:
    // The first beat comes after one period; a period is at least a millisecond.
    ClockTimer(std::chrono::milliseconds period, IEvent& event);

private:
    Task beats_;
};

} // namespace qorin
