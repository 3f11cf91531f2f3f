#include "os/job_queue.h"
#include "tests/os/flag.h"
#include "tests/trace_recorder.h"

#include <gmock/gmock.h>
#include <sched.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <ctime>
#include <functional>
#include <latch>
#include <limits>
#include <stdexcept>
#include <thread>
#include <vector>

namespace qorin {
namespace {

// Notes which jobs of a loop run, and when two that are under way have the same worker index.
struct LoopRecord {
    explicit LoopRecord(int count) : runs(count) {}

    void run(int index, int workerIndex)
    {
        std::atomic<bool>& busy = workers.at(workerIndex);
        collisions += busy.exchange(true);
        ++runs[index];
        busy = false;
    }

    std::vector<int> runs;
    std::vector<std::atomic<bool>> workers = std::vector<std::atomic<bool>>(JobQueue::workerCount());
    std::atomic<int> collisions = 0;
};

TEST(JobQueue, RunsEachJobOnceOnAWorkerOfItsOwn)
{
    const auto callLoops = [] {
        for (int round = 0; round < 100; ++round)
            for (const int count : {0, 1, 2, 9, 200}) {
                LoopRecord record(count);
                EXPECT_TRUE(JobQueue::forEach(count, std::bind_front(&LoopRecord::run, &record)));
                EXPECT_THAT(record.runs, testing::Each(1));
                EXPECT_EQ(record.collisions, 0);
            }
    };
    std::vector<std::thread> callers;
    for (int i = 0; i < 4; ++i)
        callers.emplace_back(callLoops);
    for (std::thread& caller : callers)
        caller.join();
}

TEST(JobQueue, ReportsJobsThatThrow)
{
    TraceRecorder trace;
    std::atomic<int> run = 0;
    EXPECT_FALSE(JobQueue::forEach(1000, [&](int index, int) {
        ++run;
        if (index % 2 == 0)
            throw std::runtime_error("no paper");
    }));
    EXPECT_EQ(run, 1000);
    ASSERT_EQ(trace.messages.size(), 500u);
    EXPECT_EQ(trace.messages.front(), "A job has failed: no paper");
}

TEST(JobQueue, LetsJobsCallLoops)
{
    std::atomic<int> run = 0;
    EXPECT_TRUE(JobQueue::forEach(100, [&](int, int) {
        JobQueue::forEach(10, [&](int, int) { JobQueue::forEach(10, [&](int, int) { ++run; }); });
    }));
    EXPECT_EQ(run, 10000);
}

// A long loop that keeps every worker busy until it is let go. All its later jobs wait for `served`.
class LongLoop {
public:
    LongLoop() { allBusy_.wait(); }
    ~LongLoop()
    {
        go.raise();
        served.raise();
        caller_.join();
    }

    Flag go, served;

private:
    void run(int index)
    {
        if (index >= JobQueue::workerCount())
            return served.wait();
        allBusy_.count_down();
        go.wait();
    }

    std::latch allBusy_{JobQueue::workerCount()};
    std::thread caller_{
        [this] { JobQueue::forEach(3 * JobQueue::workerCount(), [this](int index, int) { run(index); }); }};
};

TEST(JobQueue, NeedsNoWorkerThatIsBusyElsewhere)
{
    const LongLoop other;
    std::atomic<int> run = 0;
    EXPECT_TRUE(JobQueue::forEach(100, [&](int, int) { ++run; }));
    EXPECT_EQ(run, 100);
}

TEST(JobQueue, SharesTheWorkersAmongLoops)
{
    LongLoop other;
    const int count = std::min(2, JobQueue::workerCount());
    std::atomic<int> begun = 0;
    Flag allUnderWay; // which the caller alone cannot achieve
    EXPECT_TRUE(JobQueue::forEach(count, [&](int, int) {
        other.go.raise();
        if (++begun == count)
            allUnderWay.raise();
        EXPECT_TRUE(allUnderWay.waitFor(std::chrono::seconds(10)));
    }));
}

// Where each thread of the pool may run while it has a job.
std::vector<cpu_set_t> findProcessors()
{
    std::vector<cpu_set_t> processors(JobQueue::workerCount());
    std::latch allBusy(JobQueue::workerCount());
    JobQueue::forEach(JobQueue::workerCount(), [&](int, int workerIndex) {
        allBusy.arrive_and_wait(); // so that each worker gets one index
        sched_getaffinity(0, sizeof(cpu_set_t), &processors[workerIndex]);
    });
    return {processors.begin() + 1, processors.end()}; // the first is the caller's
}

TEST(JobQueue, HasAProcessorForEachThreadDuringAVigil)
{
    cpu_set_t usable;
    ASSERT_EQ(sched_getaffinity(0, sizeof usable, &usable), 0);
    for (const cpu_set_t& processors : findProcessors())
        EXPECT_TRUE(CPU_EQUAL(&processors, &usable)); // threads that a job starts will inherit them
    const JobQueue::Vigil vigil;
    cpu_set_t taken;
    CPU_ZERO(&taken);
    for (const cpu_set_t& processors : findProcessors()) {
        EXPECT_EQ(CPU_COUNT(&processors), 1);
        CPU_OR(&taken, &taken, &processors);
    }
    EXPECT_EQ(CPU_COUNT(&taken), JobQueue::workerCount() - 1);
}

TEST(JobQueue, LeavesTheCallerItsProcessorDuringAVigil)
{
    cpu_set_t usable;
    ASSERT_EQ(sched_getaffinity(0, sizeof usable, &usable), 0);
    findProcessors(); // starts the workers, which may go where the thread that does so may
    for (int processor = 0; processor < CPU_SETSIZE; ++processor) {
        if (!CPU_ISSET(processor, &usable))
            continue;
        cpu_set_t own;
        CPU_ZERO(&own);
        CPU_SET(processor, &own);
        ASSERT_EQ(sched_setaffinity(0, sizeof own, &own), 0);
        const JobQueue::Vigil vigil;
        sched_setaffinity(0, sizeof usable, &usable);
        // On a busy machine, workers may go everywhere, see BusyMachine.
        for (const cpu_set_t& processors : findProcessors())
            EXPECT_TRUE(CPU_EQUAL(&processors, &usable) || !CPU_ISSET(processor, &processors)) << processor;
    }
}

TEST(JobQueue, SleepsAgainAfterAVigil)
{
    {
        const JobQueue::Vigil vigil;
        std::atomic<int> run = 0;
        for (int round = 0; round < 100; ++round)
            EXPECT_TRUE(JobQueue::forEach(20, [&](int, int) { ++run; }));
        EXPECT_EQ(run, 2000);
    }
    const std::clock_t start = std::clock();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 20); // of all threads
}

#if defined(__x86_64__)
TEST(JobQueue, FlushesDenormalsInEveryJob)
{
    const volatile float smallest = std::numeric_limits<float>::min();
    std::latch allBusy(JobQueue::workerCount());
    std::atomic<int> flushed = 0;
    JobQueue::forEach(JobQueue::workerCount(), [&](int, int) {
        allBusy.arrive_and_wait(); // so that each worker gets one index
        flushed += smallest / 2 == 0;
    });
    EXPECT_EQ(flushed, JobQueue::workerCount());
    EXPECT_NE(smallest / 2, 0);
}
#endif

} // namespace
} // namespace qorin
