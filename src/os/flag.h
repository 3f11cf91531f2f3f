// A flag that one thread raises and others wait for. It stays raised, and lets everybody pass, until somebody
// clears it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace qorin {

class Flag {
public:
    explicit Flag(bool raised = false) : raised_(raised) {}

    void raise();
    void clear();
    bool test() const;

    void wait() const;

    // Both answer whether the flag was raised; a flag that is not is waited for until the time is over.
    bool waitFor(std::chrono::milliseconds time) const;
    bool waitUntil(std::chrono::steady_clock::time_point time) const;

private:
    mutable std::mutex mutex_;
    mutable std::condition_variable changed_;
    bool raised_;
};

} // namespace qorin
