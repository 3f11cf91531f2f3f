// Calls back once after a delay, on the host's event loop. Whoever wants a beat starts it again in each call,
// so that slow work never piles up calls. All of it belongs to the user-interface thread.
#pragma once

#include <functional>
#include <memory>

namespace qorin {

class OneShotTimer {
public:
    // The action may do anything, also restart or destroy this timer. What it throws goes to the trace.
    explicit OneShotTimer(std::function<void()> action);
    ~OneShotTimer();

    // Replaces a shot that is still pending. Less than 1 ms counts as 1 ms, so that the loop has a chance to
    // take input in between.
    void start(int milliseconds);

    // Makes sure that a shot comes by then: a pending one that would come earlier stays. So a call that is
    // asked for again and again is not put off again and again.
    void startWithin(int milliseconds);

    // No shot comes after this.
    void stop();

private:
    class Shot;
    std::unique_ptr<Shot> shot_;
};

} // namespace qorin
