// What a view asks for beside its frames.
#include "render/pick.h"
#include "scene/preparation.h"
#include "shelves.h"
#include "view/fit_view.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

constexpr PictureSize Size{1920, 1080};

void drawWireframe(benchmark::State& state, Shelves::Kind kind)
{
    FrameRequest request;
    request.shading = Shading::Wireframe;
    drawWhileTurning(state, Shelves(kind), request);
}

void pick(benchmark::State& state, Shelves::Kind kind)
{
    const Shelves shelves(kind);
    const VisuParamsAttributes camera = shelves.cameraOf(0);
    int i = 0;
    for (auto _ : state) {
        ++i;
        benchmark::DoNotOptimize(
            pickAt({shelves.scene, &camera, Size, {i * 487 % Size.width, i * 733 % Size.height}}));
    }
}

void fit(benchmark::State& state, Shelves::Kind kind)
{
    const Shelves shelves(kind);
    VisuParamsAttributes camera = shelves.cameraOf(0);
    for (auto _ : state)
        fitView(camera, *shelves.scene, Size, {});
}

#define QORIN_VIEWS(kind)                                                                                    \
    BENCHMARK_CAPTURE(drawWireframe, kind, Shelves::kind)->Unit(benchmark::kMillisecond)->UseRealTime();     \
    BENCHMARK_CAPTURE(pick, kind, Shelves::kind)->Unit(benchmark::kMicrosecond);                             \
    BENCHMARK_CAPTURE(fit, kind, Shelves::kind)->Unit(benchmark::kMillisecond)
QORIN_VIEWS(Bay);
QORIN_VIEWS(Shop);
QORIN_VIEWS(Store);
QORIN_VIEWS(Mesh);
QORIN_VIEWS(RoundStore);

} // namespace
} // namespace qorin
