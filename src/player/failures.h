// What went wrong where nobody stood to catch it: in a job, a download, an event of the pane. It is told by
// any thread, and its player takes it into the log when it is awake. Nobody is woken for it: a frame that
// fails would bring the next one at once.
#pragma once

#include "core/str.h"
#include "core/trace.h"

#include <mutex>
#include <vector>

namespace qorin {

class Failures final : public TraceOwner {
public:
    void traced(std::string_view message) override;

    // All since the last call.
    std::vector<Str> take();

private:
    std::mutex mutex_;
    std::vector<Str> messages_;
};

// Failures that belong to no player, such as one that could not be made, go straight into the trace file.
void traceOrphanedFailures(const Str& path);

} // namespace qorin
