// The threads of all videos: one for each, but no more than there are processors. They are there as long as
// somebody holds them.
//
//     const auto threads = VideoThreads::get();
//     threads->add(work);              // its steps begin
//     threads->remove(*work);          // and are over, but for one that is under way
#pragma once

#include "os/thread.h"

#include <chrono>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace qorin {

// What is done in short steps, each at its time.
class SteppedWork {
public:
    using Time = std::chrono::steady_clock::time_point;

    virtual ~SteppedWork() = default;

    // Answers when the next step is due; nothing after the last one. It comes from changing threads, one at a
    // time.
    virtual std::optional<Time> step() noexcept = 0;
};

// `get`, `add` and `remove` are for one thread.
class VideoThreads {
public:
    static std::shared_ptr<VideoThreads> get();

    // False where no thread can be started for it.
    bool add(std::shared_ptr<SteppedWork> work);

    // Waits for nothing. The work goes when its last step has ended and nobody else has it.
    void remove(const SteppedWork& work);

    ~VideoThreads() { close(); }

private:
    using Time = SteppedWork::Time;
    struct Entry {
        std::shared_ptr<SteppedWork> work;
        std::optional<Time> due; // nothing when no step is to come
        bool isRunning = false;
        bool isLeaving = false;
    };

    std::list<Entry>::iterator find(const SteppedWork& work);
    Entry* findNext();
    std::shared_ptr<SteppedWork> waitForWork();
    void finish(const SteppedWork& work, std::optional<Time> due);
    void run();
    void close();

    std::mutex mutex_; // guards what follows, except for the threads
    std::condition_variable changed_;
    std::list<Entry> entries_;
    bool isClosed_ = false;
    std::vector<std::unique_ptr<Thread>> threads_;
};

} // namespace qorin
