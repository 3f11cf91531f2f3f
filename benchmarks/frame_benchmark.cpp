#include "render/render_options.h"
#include "scene/lighting.h"
#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_object.h"
#include "shelves.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

using SetLight = void (*)(Shelves&);

// Throws shadows everywhere.
void addSun(Shelves& shelves)
{
    QorRealDirLight& sun = shelves.universe.realLighting.addLight();
    sun.setSunDirection({1, -0.6f, 1.5f});
    sun.setCastShadows(true);
}

// A row of them hangs over the aisle, each lights a part of it, and they throw shadows too.
void addLamps(Shelves& shelves)
{
    constexpr int Count = 5;
    for (int i = 0; i < Count; ++i) {
        QorLightSource& light = shelves.universe.lightSources.add("Light");
        light.setAttenuation({0, 4, 0, 1, 0});
        light.setCastShadows(true);
        QorObject& lamp = shelves.universe.objects.add("Lamp");
        lamp.setLightSource(&light);
        const float way = (static_cast<float>(i) + 0.5f) / Count;
        const Vect3 place = shelves.eye + (shelves.target - shelves.eye) * way;
        shelves.scene->createSO(&lamp)->setPosition({place.x, place.y, 2.2f});
    }
}

void drawFrames(benchmark::State& state, Shelves::Kind kind, bool isRefined, SetLight setLight = nullptr)
{
    Shelves shelves(kind);
    if (setLight) {
        setLight(shelves);
        finishUniverseLoad(shelves.universe);
    }
    const RenderOptions quality;
    FrameRequest request;
    request.background = {0.80f, 0.85f, 0.90f};
    request.setQuality(quality);
    request.isRefined = isRefined;
    if (setLight)
        request.shading = Shading::Realistic;
    drawWhileTurning(state, shelves, request);
}

// The processor time is that of all workers.
#define QORIN_FRAMES(kind)                                                                                   \
    BENCHMARK_CAPTURE(drawFrames, kind, Shelves::kind, false)                                                \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->MeasureProcessCPUTime()                                                                            \
        ->UseRealTime();                                                                                     \
    BENCHMARK_CAPTURE(drawFrames, kind##Refined, Shelves::kind, true)                                        \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->MeasureProcessCPUTime()                                                                            \
        ->UseRealTime()
QORIN_FRAMES(Bay);
QORIN_FRAMES(Shop);
QORIN_FRAMES(Store);
QORIN_FRAMES(Mesh);
QORIN_FRAMES(RoundShop);
QORIN_FRAMES(RoundStore);
QORIN_FRAMES(SmoothShop);

// What it costs that views at rest keep no memory.
void drawFirstFrames(benchmark::State& state, Shelves::Kind kind)
{
    const RenderOptions quality;
    FrameRequest request;
    request.setQuality(quality);
    drawWhileTurning(state, Shelves(kind), request, true);
}
BENCHMARK_CAPTURE(drawFirstFrames, Shop, Shelves::Shop)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(drawFirstFrames, RoundStore, Shelves::RoundStore)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

#define QORIN_LIT_FRAMES(kind, light)                                                                        \
    BENCHMARK_CAPTURE(drawFrames, kind##_##light, Shelves::kind, false, light)                               \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->MeasureProcessCPUTime()                                                                            \
        ->UseRealTime()
QORIN_LIT_FRAMES(Shop, addSun);
QORIN_LIT_FRAMES(Shop, addLamps);
QORIN_LIT_FRAMES(Store, addSun);
QORIN_LIT_FRAMES(RoundShop, addSun);

} // namespace
} // namespace qorin
