// Files from servers that the host's thread waits for, since a statement opens a model. All that one opening
// waits for ends together, after half a minute in which little has come, or at once with Escape. What is
// missing then comes from the cache, or has its stand-in.
//
//     HostWait wait;                                    // one inside another is a part of it
//     const Str file = wait.fetch(address, base);
#pragma once

#include "os/download.h"

#include <cstdint>
#include <functional>

namespace qorin {

class HostWait {
public:
    HostWait();
    ~HostWait();
    HostWait(const HostWait&) = delete;
    HostWait& operator=(const HostWait&) = delete;

    // The name in the cache, empty when the file cannot be had. See downloadToCache.
    using ShowProgress = std::function<void(float fraction)>;
    Str fetch(const Str& address, const Str& base, const ShowProgress& show = {});

    // The same for what a model holds. A server that has kept any player waiting is not asked for a while.
    Str fetchInside(const Str& address, const Str& base);

    // Watches one download of it.
    class Client final : public IDownloadClient {
    public:
        explicit Client(HostWait& wait, ShowProgress show = {});
        ~Client() { count(); }
        Client(const Client&) = delete;
        Client& operator=(const Client&) = delete;

        void receivedSoFar(std::uint64_t bytes) override { received_ = bytes; }
        bool isCancelled() override;
        void progress(float fraction) override;
        bool isServerSilent() const { return isServerSilent_; }

    private:
        void count();

        HostWait& wait_;
        const ShowProgress show_;
        double counted_; // up to when, and with how much
        std::uint64_t received_ = 0, countedBytes_ = 0;
        bool isServerSilent_ = false;
    };

private:
    HostWait& whole_;
    double left_; // milliseconds
};

} // namespace qorin
