#include "os/job_queue.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "os/float_mode.h"
#include "os/thread.h"

#include <algorithm>
#include <atomic>
#include <concepts>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace qorin {
namespace {

// The jobs of one loop. Workers may come too late and still look at it when its caller has gone on, so they
// own it together. The function is the caller's: only who has got a job may touch it.
class Loop {
public:
    Loop(int count, const std::function<void(int, int)>& function)
        : function_(function),
          count_(count),
          unfinished_(count)
    {
    }

    bool isUsedUp() const { return next_ >= count_; }

    // Runs one job after the other until none is left, or the worker is needed elsewhere.
    void run(int workerIndex, const std::predicate auto& neededElsewhere)
    {
        const TraceOwnership ownership(owner_.get());
        int finished = 0;
        for (int index; (index = next_++) < count_;) {
            if (!attempt("A job", [&] { function_(index, workerIndex); }))
                allWell_ = false;
            ++finished;
            if (neededElsewhere())
                break;
        }
        if (finished > 0 && (unfinished_ -= finished) == 0)
            unfinished_.notify_all();
    }

    // Waits for jobs, not for workers: one that sleeps and has nothing to do holds nobody up.
    bool wait() const
    {
        for (int unfinished; (unfinished = unfinished_) > 0;)
            unfinished_.wait(unfinished);
        return allWell_;
    }

    int helpers = 0; // guarded by the pool's mutex

private:
    const std::function<void(int, int)>& function_;
    const int count_;
    const std::shared_ptr<TraceOwner> owner_ = TraceOwnership::current(); // of what the jobs trace
    std::atomic<int> next_ = 0;
    std::atomic<int> unfinished_;
    std::atomic<bool> allWell_ = true;
};

using SharedLoop = std::shared_ptr<Loop>;

// The threads, and the loops that have jobs for them.
class Pool {
public:
    // The thread that calls a loop is a worker of this loop and of no other, so that it always gets on.
    static constexpr int CallerIndex = 0;

    // Never destroyed, since its threads live as long as the process.
    static Pool& instance()
    {
        static Pool& pool = *new Pool;
        return pool;
    }

    // Calls all workers in one go. Called one by one, the first may take the caller's processor on a busy
    // machine, and do all jobs alone before the caller gets to call the second.
    void open(const SharedLoop& loop)
    {
        {
            const std::lock_guard lock(mutex_);
            forgetUsedUpLoops();
            loops_.push_back(loop);
            openLoops_ = loops_.size();
        }
        called_.notify_all();
    }

private:
    struct Worker : Command {
        Worker(Pool& p, int i) : pool(p), index(i) {}
        void execute() override { pool.work(index); }

        Pool& pool;
        const int index;
    };

    Pool()
    {
        // Near its limit of threads a process has to do with fewer. Callers get their loops done without any.
        attempt("The start of the workers", [this] {
            for (int i = CallerIndex + 1; i < JobQueue::workerCount(); ++i)
                threads_.push_back(
                    std::make_unique<Thread>("qorin worker", std::make_unique<Worker>(*this, i)));
        });
    }

    void work(int workerIndex)
    {
        const FloatModeGuard floatMode;
        std::unique_lock lock(mutex_);
        for (;;) {
            if (const SharedLoop loop = nextLoop()) {
                ++loop->helpers;
                lock.unlock();
                loop->run(workerIndex, [this] { return openLoops_ > 1; });
                lock.lock();
                --loop->helpers;
            } else {
                called_.wait(lock);
            }
        }
    }

    // The loop that has the fewest workers, so that all get their share, however long their jobs are.
    SharedLoop nextLoop()
    {
        forgetUsedUpLoops();
        const auto next = std::ranges::min_element(loops_, {}, &Loop::helpers);
        return next == loops_.end() ? nullptr : *next;
    }

    // Nobody tells when the last job of a loop is taken, so everybody who comes by tidies up.
    void forgetUsedUpLoops()
    {
        std::erase_if(loops_, [](const SharedLoop& loop) { return loop->isUsedUp(); });
        openLoops_ = loops_.size();
    }

    std::mutex mutex_;
    std::condition_variable called_;
    std::vector<SharedLoop> loops_;
    std::atomic<std::size_t> openLoops_ = 0; // for those who look without the mutex
    std::vector<std::unique_ptr<Thread>> threads_;
};

} // namespace

int JobQueue::workerCount()
{
    static const int count = std::max(2, static_cast<int>(std::thread::hardware_concurrency()));
    return count;
}

bool JobQueue::forEach(int count, const std::function<void(int, int)>& function)
{
    if (count <= 0)
        return true;
    const FloatModeGuard floatMode;
    const auto loop = std::make_shared<Loop>(count, function);
    if (count > 1)
        Pool::instance().open(loop);
    loop->run(Pool::CallerIndex, [] { return false; });
    return loop->wait();
}

} // namespace qorin
