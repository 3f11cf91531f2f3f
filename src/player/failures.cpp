#include "player/failures.h"

#include "player/trace_file.h"

#include <memory>
#include <utility>

namespace qorin {

namespace {
// A job that fails for each pixel must not fill the memory before the next tick. But each of a catalogue's
// files may be missing at once, and has a reason of its own.
constexpr std::size_t MaxKept = 10'000;
} // namespace

void Failures::traced(std::string_view message)
{
    const std::lock_guard lock(mutex_);
    if (messages_.size() < MaxKept)
        messages_.emplace_back(message);
}

std::vector<Str> Failures::take()
{
    const std::lock_guard lock(mutex_);
    return std::exchange(messages_, {});
}

void traceOrphanedFailures(const Str& path)
{
    setTraceListener([file = std::make_shared<TraceFile>(path)](std::string_view message) {
        if (!TraceOwnership::current())
            file->write(message);
    });
}

} // namespace qorin
