// What it costs to share work among the workers. How well it is shared shows beside a plain pool, which has
// one lock and nothing else to do. On a machine that others use too, take their turns at random
// (--benchmark_enable_random_interleaving) and compare ratios.
#include "os/job_queue.h"
#include "tests/os/flag.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <condition_variable>
#include <latch>
#include <mutex>
#include <thread>
#include <vector>

namespace qorin {
namespace {

using Function = std::function<void(int, int)>;
using ForEach = void(int count, const Function& function);

class PlainPool {
public:
    PlainPool()
    {
        for (int i = 1; i < JobQueue::workerCount(); ++i)
            threads_.emplace_back([this, i](const std::stop_token& stop) { work(i, stop); });
    }

    void forEach(int count, const Function& function)
    {
        std::unique_lock lock(mutex_);
        function_ = &function;
        next_ = 0;
        count_ = unfinished_ = count;
        called_.notify_all();
        runJobs(lock, 0);
        finished_.wait(lock, [this] { return unfinished_ == 0; });
    }

private:
    void work(int workerIndex, const std::stop_token& stop)
    {
        std::unique_lock lock(mutex_);
        while (called_.wait(lock, stop, [this] { return next_ < count_; }))
            runJobs(lock, workerIndex);
    }

    void runJobs(std::unique_lock<std::mutex>& lock, int workerIndex)
    {
        while (next_ < count_) {
            const int index = next_++;
            lock.unlock();
            (*function_)(index, workerIndex);
            lock.lock();
            if (--unfinished_ == 0)
                finished_.notify_one();
        }
    }

    std::mutex mutex_;
    std::condition_variable_any called_, finished_;
    const Function* function_ = nullptr;
    int next_ = 0, count_ = 0, unfinished_ = 0;
    std::vector<std::jthread> threads_;
};

void pool(int count, const Function& function) { JobQueue::forEach(count, function); }

void plainPool(int count, const Function& function)
{
    static PlainPool plain;
    plain.forEach(count, function);
}

void compute(std::chrono::microseconds time)
{
    const auto end = std::chrono::steady_clock::now() + time;
    while (std::chrono::steady_clock::now() < end)
        continue;
}

// Loops that follow each other as those of a frame do. The threads sleep before the first, as between frames.
void callLoops(benchmark::State& state, ForEach& forEach, int loops, int count)
{
    const std::chrono::microseconds time(state.range(0));
    for (auto _ : state) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < loops; ++i)
            forEach(count, [&](int, int) { compute(time); });
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
}

void jobs(benchmark::State& state, ForEach& forEach) { callLoops(state, forEach, 1, 64); }
BENCHMARK_CAPTURE(jobs, pool, pool)->ArgName("us")->Arg(20)->Arg(100)->Arg(500)->UseManualTime();
BENCHMARK_CAPTURE(jobs, plainPool, plainPool)->ArgName("us")->Arg(20)->Arg(100)->Arg(500)->UseManualTime();

void frame(benchmark::State& state, ForEach& forEach) { callLoops(state, forEach, 3, 40); }
BENCHMARK_CAPTURE(frame, pool, pool)->ArgName("us")->Arg(20)->UseManualTime();
BENCHMARK_CAPTURE(frame, plainPool, plainPool)->ArgName("us")->Arg(20)->UseManualTime();

// Another loop has a worker that sleeps, and no jobs left.
void jobsBesideASleeper(benchmark::State& state)
{
    Flag awake;
    std::latch asleep(3);
    std::thread other([&] {
        JobQueue::forEach(2, [&](int, int) {
            asleep.count_down();
            awake.wait();
        });
    });
    asleep.arrive_and_wait();
    callLoops(state, pool, 1, 64);
    awake.raise();
    other.join();
}
BENCHMARK(jobsBesideASleeper)->ArgName("us")->Arg(20)->Arg(100)->Arg(500)->UseManualTime();

void emptyJobs(benchmark::State& state)
{
    for (auto _ : state)
        JobQueue::forEach(static_cast<int>(state.range(0)), [](int, int) {});
}
BENCHMARK(emptyJobs)->Arg(1)->Arg(10)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();

} // namespace
} // namespace qorin
