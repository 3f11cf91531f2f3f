// Where misuse and failures are told that nobody can act on: a wrong class offered to a reference, a job that
// threw. Silent unless somebody listens.
#pragma once

#include <functional>
#include <string_view>

namespace qorin {

// May be called from any thread, and never throws.
void traceMessage(std::string_view message) noexcept;

// The listener is called from the thread that has something to say, one call at a time. It gets everything
// until it is replaced; an empty one silences the trace. Answers the listener before it.
using TraceListener = std::function<void(std::string_view)>;
TraceListener setTraceListener(TraceListener listener);

} // namespace qorin
