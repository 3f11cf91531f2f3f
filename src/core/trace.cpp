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

} // namespace

void traceMessage(std::string_view message) noexcept
{
    try {
        const std::lock_guard lock(trace().mutex);
        if (trace().listener)
            trace().listener(message);
    } catch (...) {
        // There is no further place to tell it.
    }
}

TraceListener setTraceListener(TraceListener listener)
{
    const std::lock_guard lock(trace().mutex);
    return std::exchange(trace().listener, std::move(listener));
}

} // namespace qorin
