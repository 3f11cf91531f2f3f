#include "files/host_wait.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "files/model_files.h"
#include "platform/input_devices.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"

#include <chrono>
#include <thread>

namespace qorin {

namespace {

constexpr std::chrono::milliseconds Pause(5); // between two looks at what has come

// While files come in at this speed, nobody counts how long they take: bytes a millisecond, on the average of
// a second.
constexpr double SteadySpeed = 32, CountedSpan = 1000;

double now() { return inputDevices().milliseconds(); }

} // namespace

std::unique_ptr<QorUniverse>
readAndWait(const ModelPlaces& inside,
            const std::function<std::unique_ptr<QorUniverse>(ModelDownloads& files)>& read,
            const ShowProgress& showProgress)
{
    HostWait wait(inside, showProgress);
    for (;;) {
        auto model = read(wait.files());
        if (!wait.files().areComplete()) {
            wait.untilComplete();
            continue;
        }
        const bool isWhole = !model || attempt("Reading a model", [&] { finishUniverseLoad(*model); });
        return isWhole ? std::move(model) : nullptr;
    }
}

HostWait::~HostWait() { show(-1); }

void HostWait::untilComplete()
{
    double counted = now(); // up to when, and with how much
    std::uint64_t countedBytes = files_.getReceived();
    while (!files_.areComplete()) {
        if (!readAhead(inside_, files_))
            std::this_thread::sleep_for(Pause);
        const bool hasArrivals = files_.takeArrivals();
        show(files_.getProgress());
        const double span = now() - counted;
        if (hasArrivals || span >= CountedSpan) {
            const std::uint64_t bytes = files_.getReceived();
            if (!hasArrivals && static_cast<double>(bytes - countedBytes) < SteadySpeed * span)
                left_ -= span;
            counted += span;
            countedBytes = bytes;
        }
        const bool isCancelled = inputDevices().isKeyDown(key::Escape);
        const bool isOver = left_ <= 0 && !files_.areComplete();
        if (isOver)
            traceMessage("Servers take too long, and nobody waits for them any more");
        if (isOver || isCancelled)
            files_.giveUp();
    }
}

void HostWait::show(float progress)
{
    if (showProgress_ && std::exchange(shown_, progress) != progress)
        showProgress_(progress);
}

} // namespace qorin
