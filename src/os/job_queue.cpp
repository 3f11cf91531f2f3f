#include "os/job_queue.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "os/busy_machine.h"
#include "os/float_mode.h"
#include "os/processors.h"
#include "os/thread.h"

#include <pthread.h>
#include <sched.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <concepts>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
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
    bool isFinished() const { return unfinished_ == 0; }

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

std::atomic<int> vigils = 0;

// Stays awake for the event while there is a vigil, but no longer than being woken takes: what is late then
// waits for a processor on a busy machine, and may need this one.
void watchFor(const std::predicate auto& event)
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::microseconds Patience(100);
    for (const Clock::time_point start = Clock::now();
         vigils > 0 && !event() && Clock::now() - start < Patience;)
        std::this_thread::yield();
}

// Guards what is done sooner than a thread falls asleep. On a busy machine, whoever has it may need the
// processor of those who wait.
class BriefMutex {
public:
    void lock()
    {
        while (!mutex_.try_lock())
            std::this_thread::yield();
    }
    void unlock() { mutex_.unlock(); }

private:
    std::mutex mutex_;
};

// The processor on which a worker waits and draws frames. Left to the system, threads that are woken at once
// often share one for as long as a frame takes, while others have nothing to do.
class OwnProcessor {
public:
    // There is none if the process may not use enough for all workers.
    explicit OwnProcessor(int workerIndex)
    {
        if (pthread_getaffinity_np(worker_, sizeof usable_, &usable_) != 0 ||
            CPU_COUNT(&usable_) < JobQueue::workerCount())
            return;
        const auto next = [this](int number) {
            do
                ++number;
            while (!CPU_ISSET(number, &usable_));
            return number;
        };
        home_ = spare_ = next(-1);
        for (int left = workerIndex; left > 0; --left)
            home_ = next(home_);
        number_ = home_;
        exists_ = true;
    }

    // Threads that a job starts may only go where the worker may, so it is let go for jobs that could do so.
    void hold(bool isHeld)
    {
        const std::lock_guard lock(mutex_);
        if (std::exchange(isHeld_, isHeld) != isHeld)
            move();
    }

    // The thread that calls for frames is the host's, and stays where the system has put it. The worker that
    // is at home there gets the processor that no worker has.
    void leaveToCaller(int processor)
    {
        const std::lock_guard lock(mutex_);
        const int number = home_ == processor ? spare_ : home_;
        if (std::exchange(number_, number) != number && isHeld_)
            move();
    }

private:
    void move()
    {
        if (!exists_)
            return;
        cpu_set_t own;
        CPU_ZERO(&own);
        CPU_SET(number_, &own);
        pthread_setaffinity_np(worker_, sizeof own, isHeld_ ? &own : &usable_);
    }

    BriefMutex mutex_;
    const pthread_t worker_ = pthread_self();
    cpu_set_t usable_;
    int home_ = 0, spare_ = 0, number_ = 0;
    bool exists_ = false, isHeld_ = false;
};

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
            loops_.insert(loops_.begin(), loop);
            openLoops_ = loops_.size();
        }
        ++calls_;
        calls_.notify_all();
    }

    // How long the caller of a loop had nothing to do but to wait for the others.
    void noteWait(std::chrono::nanoseconds wait)
    {
        const std::lock_guard lock(mutex_);
        machine_.noteWait(wait);
    }

    // Before a frame. Its caller mostly is where it was.
    void makeRoomForCaller()
    {
        const int processor = sched_getcpu();
        if (callersProcessor_ == processor)
            return;
        const std::lock_guard lock(mutex_);
        callersProcessor_ = processor;
        for (OwnProcessor* const own : processors_)
            own->leaveToCaller(processor);
    }

private:
    Pool()
    {
        // Near its limit of threads a process has to do with fewer. Callers get their loops done without any.
        attempt("The start of the workers", [this] {
            for (int i = CallerIndex + 1; i < JobQueue::workerCount(); ++i)
                threads_.push_back(std::make_unique<Thread>("qorin worker", [this, i] { work(i); }));
        });
    }

    void work(int workerIndex)
    {
        const FloatModeGuard floatMode;
        OwnProcessor processor(workerIndex);
        {
            const std::lock_guard lock(mutex_);
            processor.leaveToCaller(callersProcessor_);
            processors_.push_back(&processor);
        }
        for (;;) {
            const int calls = calls_;
            if (const SharedLoop loop = joinLoop()) {
                processor.hold(vigils > 0 && !machine_.isBusy());
                loop->run(workerIndex, [this] { return openLoops_ > 1; });
                const std::lock_guard lock(mutex_);
                --loop->helpers;
                continue;
            }
            processor.hold(!machine_.isBusy());
            watchFor([&] { return calls_ != calls; });
            calls_.wait(calls);
        }
    }

    // The loop that has the fewest workers, so that all get their share, however long their jobs are. Of
    // several, the latest: with a single helper, all have none whenever it looks.
    SharedLoop joinLoop()
    {
        const std::lock_guard lock(mutex_);
        forgetUsedUpLoops();
        const auto next = std::ranges::min_element(loops_, {}, &Loop::helpers);
        if (next == loops_.end())
            return nullptr;
        ++(*next)->helpers;
        return *next;
    }

    // Nobody tells when the last job of a loop is taken, so everybody who comes by tidies up.
    void forgetUsedUpLoops()
    {
        std::erase_if(loops_, [](const SharedLoop& loop) { return loop->isUsedUp(); });
        openLoops_ = loops_.size();
    }

    BriefMutex mutex_;
    std::atomic<int> calls_ = 0; // changes with each loop that opens
    std::vector<SharedLoop> loops_;
    std::atomic<std::size_t> openLoops_ = 0; // for those who look without the mutex
    std::vector<std::unique_ptr<Thread>> threads_;
    std::vector<OwnProcessor*> processors_; // of the threads
    std::atomic<int> callersProcessor_ = -1;
    BusyMachine machine_;
};

} // namespace

int JobQueue::workerCount()
{
    static const int count = countProcessors();
    return count;
}

JobQueue::Vigil::Vigil()
{
    Pool::instance().makeRoomForCaller();
    ++vigils;
}
JobQueue::Vigil::~Vigil() { --vigils; }

bool JobQueue::forEach(int count, const std::function<void(int, int)>& function)
{
    if (count <= 0)
        return true;
    const FloatModeGuard floatMode;
    const auto loop = std::make_shared<Loop>(count, function);
    if (count > 1)
        Pool::instance().open(loop);
    loop->run(Pool::CallerIndex, [] { return false; });
    const auto start = std::chrono::steady_clock::now();
    watchFor([&] { return loop->isFinished(); });
    const bool isAllWell = loop->wait();
    if (count > 1 && vigils > 0)
        Pool::instance().noteWait(std::chrono::steady_clock::now() - start);
    return isAllWell;
}

} // namespace qorin
