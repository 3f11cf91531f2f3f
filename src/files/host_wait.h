// Reads a model in the host's thread, since a statement opens it, and waits there for its files from servers:
// until all have come, or for half a minute in which little does. Escape ends it at once. What is missing
// then comes from the cache, or has its stand-in.
//
//     auto shop = readAndWait(places,
//                             [&](ModelDownloads& files) { return openModelFile(address, places, files); });
#pragma once

#include "files/model_downloads.h"
#include "files/model_places.h"
#include "files/silent_servers.h"
#include "platform/cursor.h"

#include <functional>
#include <memory>
#include <utility>

namespace qorin {

// Told whenever it is another one: see ModelDownloads::getProgress.
using ShowProgress = std::function<void(float fraction)>;

class HostWait {
public:
    static constexpr double LongestWait = 30'000; // milliseconds, also for pictures

    explicit HostWait(ModelPlaces inside = {}, ShowProgress showProgress = {})
        : inside_(std::move(inside)),
          showProgress_(std::move(showProgress))
    {
    }
    ~HostWait();
    HostWait(const HostWait&) = delete;
    HostWait& operator=(const HostWait&) = delete;

    ModelDownloads& files() { return files_; }

    // What has come may name more files. All rounds of a wait end together.
    void untilComplete();

private:
    void show(float progress);

    const ModelPlaces inside_;
    const AutoWaitCursor cursor_;
    SilentServers own_; // outside of errands
    ModelDownloads files_{SilentServers::current() ? *SilentServers::current() : own_};
    const ShowProgress showProgress_;
    float shown_ = -1;
    double left_ = LongestWait;
};

// Null where there is no model. See finishUniverseLoad for what else has been done with it.
std::unique_ptr<QorUniverse>
readAndWait(const ModelPlaces& inside,
            const std::function<std::unique_ptr<QorUniverse>(ModelDownloads& files)>& read,
            const ShowProgress& showProgress = {});

} // namespace qorin
