// Work that is cut into many small, independent jobs, and the one pool of threads that runs the jobs of the
// whole process. A queue is a batch of jobs on that pool:
//
//     JobQueue jobs;
//     for (Shape& shape : shapes)
//         jobs.add([&shape](int) { shape.prepare(); });
//     const bool allWell = jobs.wait();
//
// Work over a range of indices is shorter to write, and costs next to nothing for each of them:
//
//     JobQueue::forEach(tileCount, [&](int tile, int worker) { render(tile, buffers[worker]); });
//
// The worker index tells a job which of `workerCount()` buffers is its own while it runs: no two jobs of a
// batch that are under way have the same. Batches that exist side by side take turns, whoever has made them.
// A thread that waits for a batch helps with it, so jobs also run on the thread that waits.
//
// A job that throws counts as done: it is told to the trace, and the wait for its batch answers false.
#pragma once

#include "core/trace.h"

#include <concepts>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>

namespace qorin {

class Job {
public:
    virtual ~Job() = default;
    virtual void run(int workerIndex) = 0;
};

class JobQueue {
public:
    // One worker for each processor, but never fewer than two.
    static int workerCount();

    // At most `atOnce` jobs of the batch run at the same time. With 1 they run in the order of their adding.
    explicit JobQueue(int atOnce = workerCount());

    // Waits for the jobs.
    ~JobQueue();

    JobQueue(const JobQueue&) = delete;
    JobQueue& operator=(const JobQueue&) = delete;

    // Any thread may add, and so may the jobs of the batch.
    void add(std::unique_ptr<Job> job);

    template <std::invocable<int> Function>
    void add(Function function);

    // Returns when every job has run and is destroyed, those included that jobs have added. True when none
    // has thrown since the last wait. A job may wait for another batch, but throws when it waits for its own.
    bool wait();

    // Calls the function for every index below `count`, and waits for all calls. True when none has thrown.
    static bool forEach(int count, const std::function<void(int index, int workerIndex)>& function);

private:
    class Pool;
    struct Turn;

    bool hasWork() const { return !jobs_.empty() && running_ < atOnce_; }
    bool isDone() const { return jobs_.empty() && running_ == 0; }
    void runNext(std::unique_lock<std::mutex>& lock, int workerIndex);

    static thread_local const Turn* turn_;

    const std::shared_ptr<TraceOwner> owner_ = TraceOwnership::current(); // of what its jobs trace

    // The pool's mutex guards all of this.
    std::deque<std::unique_ptr<Job>> jobs_;
    const int atOnce_;
    int running_ = 0;
    bool failed_ = false;
    std::condition_variable changed_; // told to those who wait: there is a job to help with, or none is left
};

template <std::invocable<int> Function>
void JobQueue::add(Function function)
{
    struct FunctionJob : Job {
        explicit FunctionJob(Function&& f) : function(std::move(f)) {}
        void run(int workerIndex) override { function(workerIndex); }
        Function function;
    };
    add(std::unique_ptr<Job>(std::make_unique<FunctionJob>(std::move(function))));
}

} // namespace qorin
