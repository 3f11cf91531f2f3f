// What the trace is told while this lives, by whatever thread.
#pragma once

#include "core/str.h"
#include "core/trace.h"

#include <vector>

namespace qorin {

class TraceRecorder {
public:
    TraceRecorder()
        : before_(setTraceListener([this](std::string_view message) { messages.emplace_back(message); }))
    {
    }
    ~TraceRecorder() { setTraceListener(before_); }
    TraceRecorder(const TraceRecorder&) = delete;
    TraceRecorder& operator=(const TraceRecorder&) = delete;

    std::vector<Str> messages; // read it when nobody speaks any more

private:
    const TraceListener before_;
};

} // namespace qorin
