#include "scene/qor_color_map.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"
#include "scene/texture_projection.h"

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

// Time for eight samples.
void mapColors(benchmark::State& state)
{
    QorUniverse universe;
    QorColorMap& map = universe.colorMaps.add("Map");
    for (int i = 0; i < state.range(0); ++i)
        map.splitLastStrip().setEndColor(&universe.colors.add("Color"));
    Lanes values{0, 0.2f, 0.4f, 0.5f, 0.6f, 0.7f, 0.9f, 1};
    for (auto _ : state) {
        benchmark::DoNotOptimize(values);
        benchmark::DoNotOptimize(map.colorsAt(values));
    }
}

void projectTexture(benchmark::State& state, const char* projection)
{
    const ProjectionParmizer& parmizer = findKind(textureProjections(), projection);
    PointLanes points{{1, 2, 3, 4, 5, 6, 7, 8}, {8, 6, 4, 2, 0, -2, -4, -6}, {1, 1, 2, 2, 3, 3, 4, 4}};
    for (auto _ : state) {
        benchmark::DoNotOptimize(points);
        benchmark::DoNotOptimize(parmizer.project(points));
    }
}

BENCHMARK(mapColors)->Arg(1)->Arg(4);
BENCHMARK_CAPTURE(projectTexture, along, "ParaX");
BENCHMARK_CAPTURE(projectTexture, around, "PerpZ");
BENCHMARK_CAPTURE(projectTexture, spherical, "Spherical");
BENCHMARK_CAPTURE(sampleTexture, bands, "ParaX", 0, 1);
BENCHMARK_CAPTURE(sampleTexture, shells, "FromOrg", 0, 1);
BENCHMARK_CAPTURE(sampleTexture, noise, "None", 1, 1);
BENCHMARK_CAPTURE(sampleTexture, noise_of_6_harmonics, "None", 6, 1);
BENCHMARK_CAPTURE(sampleTexture, modulated_noise, "None", 1, 4);

} // namespace
} // namespace qorin
