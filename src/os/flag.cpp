#include "os/flag.h"

namespace qorin {

void Flag::raise()
{
    // Told under the lock: a thread that waited may destroy the flag as soon as it gets the lock.
    const std::lock_guard lock(mutex_);
    raised_ = true;
    changed_.notify_all();
}

void Flag::clear()
{
    const std::lock_guard lock(mutex_);
    raised_ = false;
}

bool Flag::test() const
{
    const std::lock_guard lock(mutex_);
    return raised_;
}

void Flag::wait() const
{
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return raised_; });
}

bool Flag::waitFor(std::chrono::milliseconds time) const
{
    return waitUntil(std::chrono::steady_clock::now() + time);
}

bool Flag::waitUntil(std::chrono::steady_clock::time_point time) const
{
    std::unique_lock lock(mutex_);
    return changed_.wait_until(lock, time, [this] { return raised_; });
}

} // namespace qorin
