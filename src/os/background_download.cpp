#include "os/background_download.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/trace.h"
#include "core/wake.h"
#include "os/at_exit.h"
#include "os/disks.h"
#include "os/thread.h"
#include "os/transfer.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace qorin {

namespace {

// What browsers allow themselves.
constexpr int MostTransfersPerServer = 6;
constexpr std::size_t MostThreads = 32;

} // namespace

class BackgroundDownload::Transfer final : public IDownloadClient {
public:
    Transfer(Str from, Place inTheQueue, FileReader reader)
        : address(std::move(from)),
          server(isAddress(address) ? serverOf(withoutUser(address)) : diskOf(address)),
          place(inTheQueue),
          read_(std::move(reader))
    {
    }

    const Str address;
    const Str server; // or disk
    const Place place;
    std::promise<Download> result;
    std::atomic<bool> isAbandoned = false;
    std::atomic<float> fraction = -1; // see getProgress
    std::atomic<std::uint64_t> received = 0;
    bool isSecondTry = false;

    // A server that is known to keep silent is not asked.
    Download run(const Str& silence)
    {
        if (isAbandoned)
            return {};
        if (silence.empty() || !isAddress(address))
            return downloadToCache(address, this, read_);
        Download known = findInCache(address, read_);
        known.failure = silence;
        known.obstacle = Obstacle::NoServer;
        return known;
    }

    void finish(Download done)
    {
        result.set_value(std::move(done));
        if (!isAbandoned)
            wakePlayers();
    }

private:
    bool isCancelled() override { return isAbandoned; }
    void progress(float soFar) override { fraction = soFar; }
    void receivedSoFar(std::uint64_t bytes) override;

    const FileReader read_;
    bool hasBegun_ = false;
};

// All servers that files are wanted from, and the threads that wait for them. The threads stay for the next
// scene.
class BackgroundDownload::Servers {
public:
    // Never destroyed, since players may live until the process ends. But its threads end while what
    // transfers stand on is still there.
    static Servers& instance()
    {
        attempt("The set-up of downloads", prepareTransfers);
        static Servers& servers = *new Servers;
        static const AtExit end([] { servers.close(); });
        return servers;
    }

    void add(const std::shared_ptr<Transfer>& transfer)
    {
        {
            const std::lock_guard lock(mutex_);
            serverFor(*transfer).add(transfer);
            callThread();
            if (isClosed_ || !threads_.empty())
                return;
            servers_.clear(); // nothing else waits
        }
        transfer->finish(transfer->run("No thread can be started for it"));
    }

    // The others need not wait for the end of a large file.
    void begunToAnswer(const Transfer& running)
    {
        const std::lock_guard lock(mutex_);
        serverFor(running).answers = true;
        callThread();
    }

private:
    struct Server {
        std::deque<std::shared_ptr<Transfer>> waiting;
        std::vector<std::shared_ptr<Transfer>> running;
        bool answers = false;
        Str silence; // what has come of asking it in vain

        bool hasWork() const
        {
            const bool isKnown = answers || !silence.empty();
            return !waiting.empty() && std::ssize(running) < (isKnown ? MostTransfersPerServer : 1);
        }

        void add(const std::shared_ptr<Transfer>& transfer)
        {
            const auto placeOf = [](const auto& each) { return each->place; };
            waiting.insert(std::ranges::upper_bound(waiting, transfer->place, {}, placeOf), transfer);
        }

        // Whether it is worth while to ask it for the same file again.
        bool learnFrom(const Download& done)
        {
            const bool isAway = done.obstacle == Obstacle::NoServer, wasKnown = answers;
            answers = !isSilence(done.obstacle);
            if (answers)
                silence.clear();
            else if (!wasKnown) // else this may have been the only call that it has missed
                silence = done.failure;
            return done.file.empty() && (done.obstacle == Obstacle::Interruption || (isAway && wasKnown));
        }
    };

    // A disk of this machine is one that always answers.
    Server& serverFor(const Transfer& transfer)
    {
        Server& server = servers_[transfer.server];
        server.answers = server.answers || !isAddress(transfer.address);
        return server;
    }

    std::map<Str, Server>::iterator nextServer()
    {
        return std::find_if(servers_.begin(), servers_.end(),
                            [](const auto& entry) { return entry.second.hasWork(); });
    }

    // Each thread that takes work calls the next, as long as there is more.
    void callThread()
    {
        if (isClosed_ || nextServer() == servers_.end())
            return;
        if (idle_ > 0)
            changed_.notify_one();
        else if (threads_.size() < MostThreads)
            attempt("The start of a thread for downloads", [&] {
                const TraceOwnership nobody(nullptr); // the threads work for every player
                threads_.push_back(std::make_unique<Thread>("qorin download", [this] { work(); }));
            });
    }

    void work()
    {
        std::unique_lock lock(mutex_);
        while (!isClosed_) {
            const auto next = nextServer();
            if (next != servers_.end()) {
                runNext(next->second, lock);
                continue;
            }
            ++idle_;
            changed_.wait(lock);
            --idle_;
        }
    }

    void runNext(Server& server, std::unique_lock<std::mutex>& lock)
    {
        const std::shared_ptr<Transfer> transfer = std::move(server.waiting.front());
        server.waiting.pop_front();
        server.running.push_back(transfer);
        callThread();
        const Str silence = server.silence;
        lock.unlock();
        Download done = transfer->run(silence);
        lock.lock();

        std::erase(server.running, transfer);
        const bool isNews = silence.empty() && !transfer->isAbandoned;
        if (isNews && server.learnFrom(done) && !std::exchange(transfer->isSecondTry, true))
            server.add(transfer);
        else
            transfer->finish(std::move(done));
        if (server.waiting.empty() && server.running.empty())
            server.silence.clear(); // whoever asks next may have a better day
        callThread();
    }

    void close()
    {
        std::vector<std::unique_ptr<Thread>> threads;
        {
            const std::lock_guard lock(mutex_);
            isClosed_ = true;
            for (const auto& [name, server] : servers_)
                for (const auto& transfer : server.running)
                    transfer->isAbandoned = true;
            threads.swap(threads_);
        }
        changed_.notify_all();
    }

    std::mutex mutex_; // guards all of this
    std::condition_variable changed_;
    std::map<Str, Server> servers_;
    std::vector<std::unique_ptr<Thread>> threads_;
    int idle_ = 0;
    bool isClosed_ = false;
};

void BackgroundDownload::Transfer::receivedSoFar(std::uint64_t bytes)
{
    received = bytes;
    if (bytes > 0 && !std::exchange(hasBegun_, true))
        Servers::instance().begunToAnswer(*this);
}

BackgroundDownload::BackgroundDownload(const Str& address, Place inTheQueue, FileReader read)
    : transfer_(std::make_shared<Transfer>(address, inTheQueue, std::move(read))),
      result_(transfer_->result.get_future())
{
    Servers::instance().add(transfer_);
}

BackgroundDownload::~BackgroundDownload() { transfer_->isAbandoned = true; }

std::optional<Download> BackgroundDownload::take()
{
    if (!result_.valid() || result_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return std::nullopt;
    return result_.get();
}

float BackgroundDownload::getProgress() const { return transfer_->fraction; }

std::uint64_t BackgroundDownload::getReceived() const { return transfer_->received; }

} // namespace qorin
