// Coding a picture of one megapixel, and reading it back, against a plain copy of its bytes.
#include "pictures/picture_codec.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

namespace {

using namespace qorin;

constexpr int Side = 1000;

// Soft shapes with some grain, as photographs have them.
std::vector<std::uint8_t> makePixels()
{
    std::vector<std::uint8_t> pixels;
    std::minstd_rand random;
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            const double shape = std::sin(x * 0.03) * std::sin(y * 0.05 + x * 0.01);
            for (const double strength : {60, 80, 100})
                pixels.push_back(static_cast<std::uint8_t>(128 + shape * strength + random() % 8));
        }
    return pixels;
}

const std::vector<std::uint8_t>& photograph()
{
    static const std::vector<std::uint8_t> pixels = makePixels();
    return pixels;
}

ByteWriter encodePhotograph(std::int64_t quality)
{
    ByteWriter chunk;
    encodePicture({photograph().data(), Side, Side, 3 * Side}, static_cast<float>(quality) / 10,
                  PictureCodecLevel, chunk);
    return chunk;
}

void copyPixels(benchmark::State& state)
{
    std::vector<std::uint8_t> copy(photograph().size());
    for (auto _ : state) {
        std::copy(photograph().begin(), photograph().end(), copy.begin());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(copyPixels)->Unit(benchmark::kMillisecond)->UseRealTime();

// The argument is the quality in tenths; 10 is what models are saved with unless told otherwise.
void encodePixels(benchmark::State& state)
{
    std::size_t size = 0;
    for (auto _ : state)
        size = encodePhotograph(state.range(0)).bytes().size();
    state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK(encodePixels)->Arg(10)->Arg(5)->Unit(benchmark::kMillisecond)->UseRealTime();

void decodePixels(benchmark::State& state)
{
    const ByteWriter chunk = encodePhotograph(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(decodePicture(ByteReader(chunk.bytes()), PictureCodecLevel));
}
BENCHMARK(decodePixels)->Arg(10)->Arg(5)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
