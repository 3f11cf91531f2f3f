// Tests of threads wait for each other by these: a flag that one thread raises and others wait for. It stays
// raised, and lets everybody pass, until somebody clears it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace qorin {

class Flag {
public:
    void raise() { set(true); }
    void clear() { set(false); }
    bool test() const
    {
        const std::lock_guard lock(mutex_);
        return raised_;
    }

    void wait() const
    {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return raised_; });
    }

    // Whether it was raised in that time.
    bool waitFor(std::chrono::milliseconds time) const
    {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, time, [this] { return raised_; });
    }

private:
    void set(bool raised)
    {
        const std::lock_guard lock(mutex_);
        raised_ = raised;
        changed_.notify_all();
    }

    mutable std::mutex mutex_;
    mutable std::condition_variable changed_;
    bool raised_ = false;
};

} // namespace qorin
