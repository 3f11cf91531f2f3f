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

bool VideoThreads::add(std::shared_ptr<SteppedWork> work)
{
    std::size_t count;
    {
        const std::lock_guard lock(mutex_);
        if (isClosed_)
            return false;
        auto entry = find(*work); // still there while its last step is under way
        if (entry == entries_.end())
            entry = entries_.insert(entry, {std::move(work), {}});
        entry->isLeaving = false;
        entry->due = std::chrono::steady_clock::now();
        count = std::min(entries_.size(), static_cast<std::size_t>(JobQueue::workerCount()));
    }
    changed_.notify_all(); // one alone might have to wait for other work, while the rest sleep on
    if (threads_.size() < count)
        attempt("The start of a thread for videos", [&] {
            const TraceOwnership nobody(nullptr); // the threads work for every player
            threads_.push_back(std::make_unique<Thread>("qorin video", [this] { run(); }));
        });
    return !threads_.empty();
}

void VideoThreads::remove(const SteppedWork& work)
{
    std::list<Entry> removed; // goes when others may go on
    const std::lock_guard lock(mutex_);
    const auto entry = find(work);
    if (entry == entries_.end())
        return;
    if (entry->isRunning)
        entry->isLeaving = true;
    else
        removed.splice(removed.end(), entries_, entry);
}

std::list<VideoThreads::Entry>::iterator VideoThreads::find(const SteppedWork& work)
{
    return std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.work.get() == &work; });
}

VideoThreads::Entry* VideoThreads::findNext()
{
    Entry* next = nullptr;
    for (Entry& entry : entries_)
        if (entry.due && !entry.isRunning && !entry.isLeaving && (!next || *entry.due < *next->due))
            next = &entry;
    return next;
}

// Null when there will be no more.
std::shared_ptr<SteppedWork> VideoThreads::waitForWork()
{
    std::unique_lock lock(mutex_);
    while (!isClosed_) {
        Entry* const next = findNext();
        if (!next) {
            changed_.wait(lock);
        } else if (const Time due = *next->due; due > std::chrono::steady_clock::now()) {
            changed_.wait_until(lock, due);
        } else {
            next->due.reset();
            next->isRunning = true;
            return next->work;
        }
    }
    return nullptr;
}

void VideoThreads::finish(const SteppedWork& work, std::optional<Time> due)
{
    const std::lock_guard lock(mutex_);
    const auto entry = find(work);
    if (due)
        entry->due = due;
    entry->isRunning = false;
    if (entry->isLeaving)
        entries_.erase(entry);
}

void VideoThreads::run()
{
    while (const std::shared_ptr<SteppedWork> work = waitForWork())
        finish(*work, work->step());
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
