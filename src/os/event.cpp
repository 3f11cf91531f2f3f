#include "os/event.h"

namespace qorin {

void IEvent::pulse()
{
    const std::lock_guard lock(mutex_);
    ++pulses_;
    changed_.notify_one();
}

void IEvent::set()
{
    const std::lock_guard lock(mutex_);
    set_ = true;
    changed_.notify_all();
}

void IEvent::wait()
{
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return set_ || pulses_ > 0; });
    if (!set_)
        --pulses_;
}

} // namespace qorin
