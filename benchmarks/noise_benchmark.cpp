#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

constexpr std::size_t BlockSize = 192; // what the renderer shades at a time

// Time per sample of a texture with one wave.
void sampleTexture(benchmark::State& state, const char* parameterizer, float harmonics, float fmRange)
{
    QorUniverse universe;
    QorSolidTexture& texture = universe.solidTextures.add("Wood");
    WaveSTC& wave = texture.addComponent();
    wave.setParameterizer(findKind(parameterizers(), parameterizer));
    if (harmonics > 0) {
        QorNoiseGenerator& noise = universe.noiseGenerators.add("Noise");
        noise.setHarmonicCount(harmonics);
        noise.setFMRange(fmRange);
        wave.setTurbulence(&noise);
    }

    std::array<float, BlockSize> x, y, z, values;
    for (std::size_t i = 0; i < BlockSize; ++i) {
        x[i] = 0.05f * static_cast<float>(i);
        y[i] = 0.03f * static_cast<float>(i);
        z[i] = 0.01f * static_cast<float>(i);
    }
    for (auto _ : state) {
        benchmark::DoNotOptimize(texture.evaluate(x.data(), y.data(), z.data(), values));
        benchmark::ClobberMemory();
    }
    state.counters["per_sample"] =
        benchmark::Counter(static_cast<double>(state.iterations()) * BlockSize,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK_CAPTURE(sampleTexture, bands, "ParaX", 0, 1);
BENCHMARK_CAPTURE(sampleTexture, shells, "FromOrg", 0, 1);
BENCHMARK_CAPTURE(sampleTexture, noise, "None", 1, 1);
BENCHMARK_CAPTURE(sampleTexture, noise_of_6_harmonics, "None", 6, 1);
BENCHMARK_CAPTURE(sampleTexture, modulated_noise, "None", 1, 4);

} // namespace
} // namespace qorin
