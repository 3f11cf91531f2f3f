// How long pictures take, per megapixel: the rate that is shown counts pixels, and `copyBytes` is what the
// memory allows.
#include "pictures/decimation.h"
#include "pictures/mip_chain.h"
#include "pictures/pixel_copies.h"
#include "platform/image_files.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace {

using namespace qorin;

// Soft shapes with a little noise, as photographs have them.
std::unique_ptr<TruePicture> photograph(int side)
{
    auto picture = std::make_unique<TruePicture>(PictureSize{side, side});
    for (int y = 0; y < side; ++y) {
        std::uint8_t* row = picture->pixels().row(y);
        for (int i = 0; i < 3 * side; ++i)
            row[i] = static_cast<std::uint8_t>((i / 16 + y / 8) / 4 + (i * 7 + y * 13) % 5);
    }
    picture->wrapBorder();
    return picture;
}

void countPixels(benchmark::State& state)
{
    state.SetItemsProcessed(state.iterations() * state.range() * state.range());
}

void copyBytes(benchmark::State& state)
{
    const auto picture = photograph(static_cast<int>(state.range()));
    const auto bytes = static_cast<std::size_t>(3 * state.range() * state.range());
    std::vector<std::uint8_t> target(bytes);
    for (auto _ : state) {
        std::memcpy(target.data(), picture->pixels().bytes, bytes);
        benchmark::ClobberMemory();
    }
    countPixels(state);
}
BENCHMARK(copyBytes)->Arg(1000)->Arg(4000)->UseRealTime();

void reduceToAHalf(benchmark::State& state)
{
    const auto picture = photograph(static_cast<int>(state.range()));
    const int half = picture->width() / 2;
    for (auto _ : state)
        benchmark::DoNotOptimize(decimatePicture(picture->pixels(), {half, half}));
    countPixels(state);
}
BENCHMARK(reduceToAHalf)->Arg(1000)->Arg(4000)->UseRealTime();

void buildMipChain(benchmark::State& state)
{
    const auto picture = photograph(static_cast<int>(state.range()));
    for (auto _ : state)
        benchmark::DoNotOptimize(MipChain(*picture).getLevel(0));
    countPixels(state);
}
BENCHMARK(buildMipChain)->Arg(1000)->Arg(4000)->UseRealTime();

void makeBumpMap(benchmark::State& state)
{
    const auto picture = photograph(static_cast<int>(state.range()));
    for (auto _ : state)
        benchmark::DoNotOptimize(TruePicture::makeBumpMap(*picture));
    countPixels(state);
}
BENCHMARK(makeBumpMap)->Arg(1000)->Arg(4000)->UseRealTime();

void loadImage(benchmark::State& state, ImageFormat format)
{
    const Str file = encodeImage(photograph(static_cast<int>(state.range()))->pixels(), format, 90);
    for (auto _ : state)
        benchmark::DoNotOptimize(toTruePicture(decodeImage(file).pixels));
    countPixels(state);
}
BENCHMARK_CAPTURE(loadImage, bmp, ImageFormat::Bmp)->Arg(1000)->Arg(4000)->UseRealTime();
BENCHMARK_CAPTURE(loadImage, jpeg, ImageFormat::Jpeg)->Arg(1000)->Arg(4000)->UseRealTime();
BENCHMARK_CAPTURE(loadImage, png, ImageFormat::Png)->Arg(1000)->Arg(4000)->UseRealTime();

} // namespace
