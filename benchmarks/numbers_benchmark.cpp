#include "core/numbers.h"

#include <benchmark/benchmark.h>

namespace {

void writeAndReadAFloat(benchmark::State& state)
{
    float value = 0.123f;
    for (auto _ : state)
        benchmark::DoNotOptimize(value = qorin::textToFloat(qorin::floatToText(value)));
}
BENCHMARK(writeAndReadAFloat);

} // namespace
