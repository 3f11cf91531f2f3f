// How long work may keep the user waiting. Whoever does much looks at it between two pieces of the work, and
// ends with what there is when the time is over, or when the user presses Escape.
//
//     const TimeLimit limit(400);
//     while (!waiting.empty() && !limit.isOver())
//         ...
//
// A look costs some ten nanoseconds, and workers may look at the same limit.
#pragma once

#include "platform/input_devices.h"

#include <atomic>
#include <limits>
#include <thread>

namespace qorin {

class TimeLimit {
public:
    static constexpr double None = std::numeric_limits<double>::infinity();

    // From now on.
    explicit TimeLimit(double milliseconds) : end_(now() + milliseconds) {}

    bool isOver() const
    {
        if (!hasStopped_ && (now() >= end_ || isEscapeDown()))
            hasStopped_ = true;
        return hasStopped_;
    }

    // Whether any work has ended by it.
    bool hasStopped() const { return hasStopped_; }

private:
    static double now() { return inputDevices().milliseconds(); }

    // Only the user-interface thread may ask, which works with the others, and it takes far longer than a
    // look at the clock.
    bool isEscapeDown() const
    {
        constexpr double KeyPeriod = 50;
        if (std::this_thread::get_id() != owner_ || now() < nextKeyLook_)
            return false;
        nextKeyLook_ = now() + KeyPeriod;
        return inputDevices().isKeyDown(key::Escape);
    }

    const double end_;
    const std::thread::id owner_ = std::this_thread::get_id();
    mutable double nextKeyLook_ = now() + 100; // most work is done by then
    mutable std::atomic<bool> hasStopped_ = false;
};

} // namespace qorin
