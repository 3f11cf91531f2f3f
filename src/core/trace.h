// Where misuse and failures are told that nobody can act on: a wrong class offered to a reference, a job that
// threw. Silent unless somebody listens.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

namespace qorin {

// May be called from any thread, and never throws.
void traceMessage(std::string_view message) noexcept;

// The listener is called from the thread that has something to say, one call at a time. It gets everything
// until it is replaced; an empty one silences the trace. Answers the listener before it.
using TraceListener = std::function<void(std::string_view)>;
TraceListener setTraceListener(TraceListener listener);

// Somebody whose work fails, and who wants to hear of it besides the listener. Make it shared: threads that
// work for it may outlive the one who made it.
class TraceOwner : public std::enable_shared_from_this<TraceOwner> {
public:
    virtual ~TraceOwner() = default;
    // Called from any thread, and by several at a time.
    virtual void traced(std::string_view message) = 0;
};

// Whose work it is that this thread does until the end of the scope. The threads and jobs that it starts
// meanwhile work for the same owner.
class TraceOwnership {
public:
    // The owner must outlive the scope. Null makes it nobody's work.
    explicit TraceOwnership(TraceOwner* owner);
    ~TraceOwnership();
    TraceOwnership(const TraceOwnership&) = delete;
    TraceOwnership& operator=(const TraceOwnership&) = delete;

    static std::shared_ptr<TraceOwner> current();

private:
    TraceOwner* const outer_;
};

} // namespace qorin
