// The beats that one thread gives and another works to. A pulse lets one wait pass: that of a thread that
// waits already, or the next to come, so a thread that was busy finds the beats that it has missed.
#pragma once

#include <condition_variable>
#include <mutex>

namespace qorin {

class IEvent {
public:
    void pulse();

    // Lets every wait pass from here on: there will be no more beats to wait for.
    void set();

    void wait();

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    long long pulses_ = 0;
    bool set_ = false;
};

} // namespace qorin
