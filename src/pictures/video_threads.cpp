#include "pictures/video_threads.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "os/at_exit.h"
#include "os/job_queue.h"

#include <algorithm>

namespace qorin {

std::shared_ptr<VideoThreads> VideoThreads::get()
{
    // Players may live until the process ends. But the threads end while what they stand on is still there.
    static std::weak_ptr<VideoThreads>& current = *new std::weak_ptr<VideoThreads>;
    static const AtExit end([] {
        if (const auto threads = current.lock())
            threads->close();
    });
    auto threads = current.lock();
    if (!threads)
        current = threads = std::make_shared<VideoThreads>();
    return threads;
}

void VideoThreads::add(SteppedWork& work)
{
    std::size_t count;
    {
        const std::lock_guard lock(mutex_);
        if (isClosed_)
            return;
        entries_.push_back({work, std::chrono::steady_clock::now()});
        count = std::min(entries_.size(), static_cast<std::size_t>(JobQueue::workerCount()));
    }
    changed_.notify_all(); // one alone might have to wait for other work, while the rest sleep on
    if (threads_.size() >= count)
        return;
    const TraceOwnership nobody(nullptr); // the threads work for every player
    attempt("The start of a video",
            [&] { threads_.push_back(std::make_unique<Thread>("qorin video", [this] { run(); })); });
}

void VideoThreads::remove(SteppedWork& work)
{
    std::unique_lock lock(mutex_);
    const auto entry =
        std::ranges::find_if(entries_, [&](const Entry& candidate) { return &candidate.work == &work; });
    if (entry == entries_.end())
        return;
    entry->isLeaving = true;
    stepped_.wait(lock, [&] { return !entry->isRunning; });
    entries_.erase(entry);
}

VideoThreads::Entry* VideoThreads::findNext()
{
    Entry* next = nullptr;
    for (Entry& entry : entries_)
        if (entry.due && !entry.isLeaving && (!next || *entry.due < *next->due))
            next = &entry;
    return next;
}

void VideoThreads::run()
{
    std::unique_lock lock(mutex_);
    while (!isClosed_) {
        Entry* const next = findNext();
        if (!next) {
            changed_.wait(lock);
            continue;
        }
        if (const Time due = *next->due; due > std::chrono::steady_clock::now()) {
            changed_.wait_until(lock, due);
            continue;
        }
        next->due.reset();
        next->isRunning = true;
        lock.unlock();
        const std::optional<Time> due = next->work.step();
        lock.lock();
        next->due = due;
        next->isRunning = false;
        stepped_.notify_all();
    }
}

void VideoThreads::close()
{
    {
        const std::lock_guard lock(mutex_);
        isClosed_ = true;
    }
    changed_.notify_all();
    threads_.clear();
}

} // namespace qorin
