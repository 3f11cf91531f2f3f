#include "os/job_queue.h"

#include "core/attempt.h"
#include "core/exceptions.h"
#include "os/float_mode.h"
#include "os/thread.h"

#include <algorithm>
#include <atomic>
#include <vector>

namespace qorin {

// The threads, and the batches that they work on. One worker has no thread of its own: it is whichever thread
// from outside waits for its batch. That one would only sleep otherwise, and many a batch is done before
// another thread has even woken up.
class JobQueue::Pool {
public:
    static constexpr int GuestIndex = 0;

    // Never destroyed, since its threads live as long as the process.
    static Pool& instance()
    {
        static Pool& pool = *new Pool;
        return pool;
    }

    void enter(JobQueue& batch)
    {
        const std::lock_guard lock(mutex);
        batches_.push_back(&batch);
    }

    void leave(JobQueue& batch)
    {
        const std::lock_guard lock(mutex);
        std::erase(batches_, &batch);
    }

    // Unlocks the pool, and wakes a worker if there is work for one. That takes longer than many a job, so
    // workers are woken one after the other: each wakes the next when it leaves work behind.
    void unlockAndCallWorker(std::unique_lock<std::mutex>& lock)
    {
        if (sleeping_.empty() || called_ || nextBatch() == batches_.end())
            return lock.unlock();
        Worker& worker = *sleeping_.back();
        sleeping_.pop_back();
        called_ = &worker;
        lock.unlock();
        worker.wake.notify_one();
    }

    std::mutex mutex;                 // guards the pool and its batches
    std::mutex guest;                 // held by the thread from outside that is a worker for the moment
    std::atomic<int> busyBatches = 0; // those with jobs that are not done

private:
    struct Worker : Command {
        Worker(Pool& p, int i) : pool(p), index(i) {}
        void execute() override { pool.work(*this); }

        Pool& pool;
        const int index;
        std::condition_variable wake;
    };

    Pool()
    {
        threads_.reserve(static_cast<std::size_t>(workerCount()));
        sleeping_.reserve(threads_.capacity());
        for (int i = GuestIndex + 1; i < workerCount(); ++i) {
            try {
                threads_.push_back(
                    std::make_unique<Thread>("qorin worker", std::make_unique<Worker>(*this, i)));
            } catch (const std::exception&) {
                // Near its limit of threads a process has to do with fewer, but not with none.
                if (threads_.empty())
                    throw;
                break;
            }
        }
    }

    void work(Worker& worker)
    {
        const FloatModeGuard floatMode;
        std::unique_lock lock(mutex);
        for (;;) {
            const auto next = nextBatch();
            if (next != batches_.end()) {
                JobQueue& batch = **next;
                std::rotate(next, next + 1, batches_.end());
                batch.runNext(lock, worker.index);
            } else {
                sleeping_.push_back(&worker);
                worker.wake.wait(lock, [&] { return called_ == &worker; });
                called_ = nullptr;
            }
        }
    }

    std::vector<JobQueue*>::iterator nextBatch()
    {
        return std::find_if(batches_.begin(), batches_.end(),
                            [](JobQueue* batch) { return batch->hasWork(); });
    }

    std::vector<JobQueue*> batches_; // the one that has waited longest for a worker is the first
    std::vector<Worker*> sleeping_;  // the last is woken first, while its caches are warm
    const Worker* called_ = nullptr; // was woken, and has not looked around yet
    std::vector<std::unique_ptr<Thread>> threads_;
};

// The job that a thread runs. While the job waits for another batch, the thread helps with jobs of that one.
struct JobQueue::Turn {
    const JobQueue* batch;
    int workerIndex;
};

thread_local const JobQueue::Turn* JobQueue::turn_ = nullptr;

int JobQueue::workerCount()
{
    static const int count = std::max(2, static_cast<int>(std::thread::hardware_concurrency()));
    return count;
}

JobQueue::JobQueue(int atOnce) : atOnce_(std::max(1, atOnce)) { Pool::instance().enter(*this); }

JobQueue::~JobQueue()
{
    wait();
    Pool::instance().leave(*this);
}

void JobQueue::add(std::unique_ptr<Job> job)
{
    Pool& pool = Pool::instance();
    std::unique_lock lock(pool.mutex);
    const bool wasDone = isDone();
    jobs_.push_back(std::move(job));
    pool.busyBatches += wasDone;
    changed_.notify_all();
    pool.unlockAndCallWorker(lock);
}

bool JobQueue::wait()
{
    if (turn_ && turn_->batch == this)
        throw Exception("A job cannot wait for its own batch");

    Pool& pool = Pool::instance();
    std::unique_lock guest(pool.guest, std::defer_lock);
    const bool helps = turn_ || guest.try_lock();
    const int workerIndex = turn_ ? turn_->workerIndex : Pool::GuestIndex;
    const FloatModeGuard floatMode;

    std::unique_lock lock(pool.mutex);
    while (!isDone()) {
        if (helps && hasWork())
            runNext(lock, workerIndex);
        else
            changed_.wait(lock);
    }
    return !std::exchange(failed_, false);
}

// Takes the lock and gives it back, but does not hold it while the job runs.
void JobQueue::runNext(std::unique_lock<std::mutex>& lock, int workerIndex)
{
    std::unique_ptr<Job> job = std::move(jobs_.front());
    jobs_.pop_front();
    ++running_;
    Pool& pool = Pool::instance();
    pool.unlockAndCallWorker(lock);

    const TraceOwnership ownership(owner_.get());
    const Turn turn{this, workerIndex};
    const Turn* outer = std::exchange(turn_, &turn);
    const bool well = attempt("A job", [&] { job->run(workerIndex); });
    job.reset();
    turn_ = outer;

    lock.lock();
    failed_ |= !well;
    const bool heldOthersUp = running_-- == atOnce_ && !jobs_.empty();
    pool.busyBatches -= isDone();
    if (heldOthersUp || isDone())
        changed_.notify_all();
}

bool JobQueue::forEach(int count, const std::function<void(int, int)>& function)
{
    std::atomic<int> next = 0;
    std::atomic<bool> allWell = true;
    std::function<void(int)> takeIndices;
    JobQueue batch; // the last, since its destructor waits for jobs that use the others

    // Each worker takes one index after the other without asking the pool. Only when another batch is at work
    // does it go back for a new turn each time.
    takeIndices = [&](int workerIndex) {
        for (int index; (index = next++) < count;) {
            if (!attempt("A job", [&] { function(index, workerIndex); }))
                allWell = false;
            if (Pool::instance().busyBatches > 1)
                return batch.add(std::ref(takeIndices));
        }
    };
    for (int i = 0; i < std::min(count, workerCount()); ++i)
        batch.add(std::ref(takeIndices));
    return batch.wait() && allWell;
}

} // namespace qorin
