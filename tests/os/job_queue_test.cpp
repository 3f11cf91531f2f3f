#include "core/str.h"
#include "core/trace.h"
#include "os/flag.h"
#include "os/job_queue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <limits>
#include <stdexcept>
#include <thread>
#include <vector>

namespace qorin {
namespace {

// What the trace is told while this lives. Jobs fail on any thread, but the trace speaks to one at a time.
class TraceRecorder {
public:
    TraceRecorder()
    {
        before_ = setTraceListener([this](std::string_view message) { messages.emplace_back(message); });
    }
    ~TraceRecorder() { setTraceListener(before_); }

    std::vector<Str> messages;

private:
    TraceListener before_;
};

// A job that adds two more until the tree is deep enough. It notices when its worker index is in use already.
class TreeJob : public Job {
public:
    struct Tree {
        JobQueue jobs;
        std::vector<std::atomic<bool>> busy = std::vector<std::atomic<bool>>(JobQueue::workerCount());
        std::atomic<int> run = 0, destroyed = 0, collisions = 0;
    };

    TreeJob(Tree& tree, int depth) : tree_(tree), depth_(depth) {}
    ~TreeJob() override { ++tree_.destroyed; }

    void run(int workerIndex) override
    {
        std::atomic<bool>& busy = tree_.busy.at(static_cast<std::size_t>(workerIndex));
        tree_.collisions += busy.exchange(true);
        ++tree_.run;
        for (int i = 0; i < 2 && depth_ > 0; ++i)
            tree_.jobs.add(std::make_unique<TreeJob>(tree_, depth_ - 1));
        busy = false;
    }

private:
    Tree& tree_;
    int depth_;
};

TEST(JobQueue, WaitsForTheJobsThatJobsHaveAdded)
{
    TreeJob::Tree tree;
    EXPECT_TRUE(tree.jobs.wait());
    tree.jobs.add(std::make_unique<TreeJob>(tree, 10));
    EXPECT_TRUE(tree.jobs.wait());
    EXPECT_EQ(tree.run, 2047);
    EXPECT_EQ(tree.destroyed, 2047);
    EXPECT_EQ(tree.collisions, 0);
}

TEST(JobQueue, RunsJobsInOrderWhenOneAtATime)
{
    std::vector<int> order, expected;
    {
        JobQueue jobs(1);
        for (int i = 0; i < 1000; ++i) {
            expected.push_back(i);
            jobs.add([&order, i](int) { order.push_back(i); });
        }
    }
    EXPECT_EQ(order, expected);
}

TEST(JobQueue, ReportsJobsThatThrow)
{
    TraceRecorder trace;
    JobQueue jobs;
    std::atomic<int> run = 0;
    jobs.add([](int) { throw std::runtime_error("no paper"); });
    jobs.add([&](int) { ++run; });
    EXPECT_FALSE(jobs.wait());
    EXPECT_TRUE(jobs.wait());

    EXPECT_FALSE(JobQueue::forEach(1000, [&](int index, int) {
        ++run;
        if (index % 2 == 0)
            throw 1;
    }));
    EXPECT_EQ(run, 1001);
    ASSERT_EQ(trace.messages.size(), 501u);
    EXPECT_EQ(trace.messages.front(), "A job has failed: no paper");
}

TEST(JobQueue, LetsJobsWaitForBatchesOfTheirOwn)
{
    std::atomic<int> run = 0;
    EXPECT_TRUE(JobQueue::forEach(100, [&](int, int) {
        JobQueue inner(1);
        for (int i = 0; i < 10; ++i)
            inner.add([&](int) { JobQueue::forEach(10, [&](int, int) { ++run; }); });
    }));
    EXPECT_EQ(run, 10000);
}

TEST(JobQueue, RefusesAJobThatWaitsForItself)
{
    TraceRecorder trace;
    JobQueue jobs;
    jobs.add([&](int) { jobs.wait(); });
    EXPECT_FALSE(jobs.wait());
    EXPECT_EQ(trace.messages.size(), 1u);
}

// Every worker is busy with a long range, and each of its later indices waits for the job of another batch.
TEST(JobQueue, LetsBatchesTakeTurns)
{
    const int workers = JobQueue::workerCount();
    std::latch allBusy(workers);
    Flag go, served;
    std::thread other([&] {
        JobQueue::forEach(3 * workers, [&](int index, int) {
            if (index < workers) {
                allBusy.count_down();
                go.wait();
            } else {
                served.wait();
            }
        });
    });
    allBusy.wait();
    JobQueue late;
    late.add([&](int) { served.raise(); });
    go.raise();
    EXPECT_TRUE(late.wait());
    other.join();
}

TEST(JobQueue, TakesWorkFromManyThreads)
{
    std::atomic<int> run = 0;
    std::vector<std::thread> threads(8);
    for (std::thread& thread : threads)
        thread = std::thread([&] {
            for (int round = 0; round < 50; ++round) {
                JobQueue jobs;
                for (int i = 0; i < 10; ++i)
                    jobs.add([&](int) { ++run; });
                JobQueue::forEach(10, [&](int, int) { ++run; });
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(run, 8000);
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
