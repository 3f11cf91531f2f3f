// What it costs to hand out work, in jobs and over a range of indices. The work itself is nothing.
#include "os/job_queue.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

void emptyJobs(benchmark::State& state)
{
    for (auto _ : state) {
        JobQueue jobs;
        for (int i = 0; i < state.range(0); ++i)
            jobs.add([](int) {});
    }
}
BENCHMARK(emptyJobs)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();

void emptyRange(benchmark::State& state)
{
    for (auto _ : state)
        JobQueue::forEach(static_cast<int>(state.range(0)), [](int, int) {});
}
BENCHMARK(emptyRange)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();

} // namespace
} // namespace qorin
