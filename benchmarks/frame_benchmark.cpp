#include "pictures/picture24.h"
#include "render/gamma_table.h"
#include "render/render_frame.h"
#include "shelves.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

// One frame after the other while the visitor turns.
void drawFrames(benchmark::State& state, Shelves::Kind kind, bool isRefined)
{
    const Shelves shelves(kind);
    const GammaTable tones;
    Renderer renderer;
    Picture24 picture({1920, 1080});
    int frame = 0;
    for (auto _ : state) {
        const VisuParamsAttributes camera = shelves.cameraOf(frame++);
        FrameRequest request;
        request.object = shelves.scene;
        request.camera = &camera;
        request.background = {0.80f, 0.85f, 0.90f};
        request.tones = &tones;
        request.isRefined = isRefined;
        renderer.draw(request, picture);
    }
}

#define QORIN_FRAMES(kind)                                                                                   \
    BENCHMARK_CAPTURE(drawFrames, kind, Shelves::kind, false)->Unit(benchmark::kMillisecond)->UseRealTime(); \
    BENCHMARK_CAPTURE(drawFrames, kind##Refined, Shelves::kind, true)                                        \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()
QORIN_FRAMES(Bay);
QORIN_FRAMES(Shop);
QORIN_FRAMES(Store);
QORIN_FRAMES(Mesh);
QORIN_FRAMES(RoundShop);
QORIN_FRAMES(RoundStore);

} // namespace
} // namespace qorin
