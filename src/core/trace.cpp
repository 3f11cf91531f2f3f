#include "core/trace.h"

#include <mutex>
#include <utility>

namespace qorin {

namespace {

// Never destroyed, since threads may still have something to say while the process ends.
struct Trace {
    std::mutex mutex;
    TraceListener listener;
};

Trace& trace()
{
    static Trace& instance = *new Trace;
    return instance;
}

// A plain pointer, since an exiting thread may still trace after its other variables are destroyed.
thread_local TraceOwner* currentOwner = nullptr;

void tellListener(std::string_view message)
{
    const std::lock_guard lock(trace().mutex);
    if (trace().listener)
        trace().listener(message);
}

} // namespace

void traceMessage(std::string_view message) noexcept
{
    try {
        tellListener(message);
        if (currentOwner)
            currentOwner->traced(message);
    } catch (...) {
        // There is no further place to tell it.
    }
}

TraceListener setTraceListener(TraceListener listener)
{
    const std::lock_guard lock(trace().mutex);
    return std::exchange(trace().listener, std::move(listener));
}

TraceOwnership::TraceOwnership(TraceOwner* owner) : outer_(std::exchange(currentOwner, owner)) {}
TraceOwnership::~TraceOwnership() { currentOwner = outer_; }

std::shared_ptr<TraceOwner> TraceOwnership::current()
{
    return currentOwner ? currentOwner->shared_from_this() : nullptr;
}

} // namespace qorin
