// The files of one opening: that of a model, and those of the models inside it. They come side by side.
// Reading ends at once where some are on their way, with all of them asked for, and begins anew when they are
// there.
//
//     ModelDownloads files;
//     ...                                            // in each tick:
//     files.takeArrivals();
//     if (files.areComplete()) {
//         auto shop = openModelFile(address, places, files);
//         if (files.areComplete())                   // else there are more, which are on their way now
//             show(std::move(shop));
//     }
#pragma once

#include "core/chrono.h"
#include "files/fetched_file.h"
#include "os/background_download.h"
#include "os/cache_limit.h"
#include "os/download_progress.h"
#include "os/shared_files.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <vector>

namespace qorin {

class QorUniverse;
class SilentServers;

// Thrown by who cannot go on without a file that is on its way.
struct FileOnItsWay {};

class ModelDownloads final : IDownloadClient {
public:
    // A thread reads what lies on this machine, too: a disk may be as slow as a server.
    ModelDownloads() = default;

    // For somebody who waits meanwhile. What lies on this machine is read at once, and no server is asked
    // that keeps silent.
    explicit ModelDownloads(SilentServers& silent) : silent_(&silent) {}

    struct File {
        Str address; // by which it was asked for, without a login; or its path
        Str name;    // where it is on this machine
        Str place;   // where it has come from, with others beside it
        FetchedFile content;
        Obstacle obstacle = Obstacle::None;
    };

    // Null when it cannot be had. Throws FileOnItsWay.
    const File* find(const Str& address);

    // Whether its server says clearly that there is none. While that is away, or others answer for it, nobody
    // knows.
    bool isNowhere(const Str& address) const;

    // False for what comes after so many others: a server may have a model for each name, which names more.
    static constexpr std::size_t Most = 10'000;
    bool mayHave(const Str& address);

    // Begins to fetch it.
    void want(const Str& address);

    // Which version there was before anybody read it: somebody may put another one in its place meanwhile.
    FileVersion findVersion(const Str& address) const;

    // It has been read for the last time.
    void forget(const Str& address) { files_.erase(address); }

    // One that has come and that nobody has read yet; nothing when there is none. Those that lacked others
    // are among them again when all have come.
    std::optional<Str> takeUnread();

    // Answers whether there were any.
    bool takeArrivals();
    bool areComplete() const { return underWay_.empty(); }

    // From now on no server is asked, and the cache has to do.
    void giveUp();

    // How much has come of the files that were asked for together, from 0 to 1. Small ones count as much as
    // large ones. -1 while there is nothing to show: see DownloadProgress.
    float getProgress() const { return shown_; }

    std::uint64_t getReceived() const; // bytes, also of those that have come

    // Those inside that were read with all that is in them, by file; null for one that cannot be had. The
    // next reading goes on with them.
    std::map<Str, std::shared_ptr<QorUniverse>> models;
    std::set<const QorUniverse*> damagedModels; // which lack more than pictures

private:
    struct Arrival {
        Arrival(const Str& address, BackgroundDownload::Place inTheQueue);

        std::shared_ptr<FetchedFile> content = std::make_shared<FetchedFile>();
        BackgroundDownload download;
    };

    void begin(const Str& address);
    void add(const Str& address, const Download& download, FetchedFile content = {});
    void updateProgress();
    void progress(float fraction) override { shown_ = std::max(shown_, fraction); }

    std::map<Str, FileVersion> versions_; // by address without a login
    std::map<Str, Arrival> underWay_;     // by address
    std::map<Str, File> files_; // those that have come, and those that cannot be had, which have no name
    std::vector<Str> unread_;
    std::optional<CacheUse> cache_; // from the first file of a server on, since it may be read again
    SilentServers* const silent_ = nullptr;
    bool hasGivenUp_ = false, hasToldMost_ = false;
    std::uint64_t received_ = 0; // with those that have come

    std::size_t wave_ = 0; // so many were asked for together, and are shown like one large download
    StopWatch watch_;
    DownloadProgress progress_{this};
    float shown_ = -1;
};

} // namespace qorin
