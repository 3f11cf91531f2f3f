#include "player/failures.h"

#include "core/trace.h"

#include <mutex>
#include <utility>

namespace qorin {

namespace {

// A job that fails for each pixel must not fill the memory before the next tick.
constexpr std::size_t MaxKept = 100;

struct Failures {
    std::mutex mutex;
    std::vector<Str> messages;
};

// Never destroyed: threads may still fail while the process ends.
Failures& failures()
{
    static Failures& instance = *new Failures;
    return instance;
}

void keep(std::string_view message)
{
    const std::lock_guard lock(failures().mutex);
    if (failures().messages.size() < MaxKept)
        failures().messages.emplace_back(message);
}

} // namespace

void collectFailures()
{
    static const bool listening = (setTraceListener(keep), true);
    static_cast<void>(listening);
}

std::vector<Str> takeFailures()
{
    const std::lock_guard lock(failures().mutex);
    return std::exchange(failures().messages, {});
}

} // namespace qorin
