// How much work something from outside may make: how long it may keep the user waiting, and how much memory
// it may take. A small file can ask for more of both than there is. Whoever does much looks at the limit
// between two pieces of the work, and ends with what there is when it is over, or when the user presses
// Escape.
//
//     const WorkLimit limit(400);
//     while (!waiting.empty() && limit.take(sizeof(Found)) && !limit.isOver())
//         ...
//
// A look costs some ten nanoseconds, and workers may look at the same limit.
#pragma once

#include "platform/input_devices.h"

#include <atomic>
#include <cstddef>
#include <limits>

namespace qorin {

class WorkLimit {
public:
    static constexpr double AnyTime = std::numeric_limits<double>::infinity();

    // For lists of a few million things.
    static constexpr std::size_t UsualMemory = std::size_t{512} << 20;

    // From now on.
    explicit WorkLimit(double milliseconds, std::size_t bytes = UsualMemory)
        : end_(now() + milliseconds),
          mostBytes_(bytes)
    {
    }

    bool isOver() const
    {
        if (hasStopped_)
            return true;
        const double time = now();
        if (time < end_ && !isEscapeDown(time))
            return false;
        return hasStopped_ = true;
    }

    // For memory that the work keeps. Answers false, and the limit is over, when that is too much.
    bool take(std::size_t bytes) const
    {
        if ((takenBytes_ += bytes) <= mostBytes_)
            return true;
        takenBytes_ -= bytes;
        hasStopped_ = true;
        return false;
    }
    void giveBack(std::size_t bytes) const { takenBytes_ -= bytes; }

    // Whether any work has ended by it, and whether the user has ended it.
    bool hasStopped() const { return hasStopped_; }
    bool isCancelled() const { return isCancelled_; }

private:
    static double now() { return inputDevices().milliseconds(); }

    // It takes far longer than a look at the clock, so one worker asks for all. Which one does not matter:
    // the user-interface thread is among them, or waits for them.
    bool isEscapeDown(double time) const
    {
        constexpr double KeyPeriod = 50;
        double next = nextKeyLook_;
        if (time < next || !nextKeyLook_.compare_exchange_strong(next, time + KeyPeriod))
            return false;
        return isCancelled_ = inputDevices().isKeyDown(key::Escape);
    }

    const double end_;
    const std::size_t mostBytes_;
    mutable std::atomic<std::size_t> takenBytes_ = 0;
    mutable std::atomic<double> nextKeyLook_ = now() + 100; // most work is done by then
    mutable std::atomic<bool> hasStopped_ = false, isCancelled_ = false;
};

} // namespace qorin
