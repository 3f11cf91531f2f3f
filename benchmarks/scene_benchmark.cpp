#include "files/qor_uni_memento.h"
#include "scene/preparation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

// A shop of so many products, each an instance with a material of its own, all named as hosts name them.
struct Shop {
    explicit Shop(std::int64_t products)
    {
        QorShape& shape = universe.shapes.add("Box");
        for (const Vect3& corner : UnitBox.corners())
            shape.editVertices().push_back({corner, {}, {}});
        QorObject& product = universe.objects.add("Product");
        product.setShape(&shape);
        for (std::int64_t i = 0; i < products; ++i) {
            SO& instance = *floor.createSO(&product);
            instance.setName("INSTANCE");
            instance.setPosition({static_cast<float>(i % 100), static_cast<float>(i / 100), 0});
            instance.setMaterial(&universe.materials.add("MATERIAL"));
        }
    }

    QorUniverse universe;
    QorObject& floor = universe.objects.add("Floor");
};

void buildAndDeleteShop(benchmark::State& state)
{
    for (auto _ : state)
        Shop shop(state.range(0));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void removeAllInstances(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        auto shop = std::make_unique<Shop>(state.range(0));
        state.ResumeTiming();
        while (SO* const first = shop->floor.getSOs().getFirst())
            first->releaseHookAssociations();
        state.PauseTiming();
        shop.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void findInstanceByName(benchmark::State& state)
{
    Shop shop(state.range(0));
    shop.floor.getSOs().getLast()->setName("Last");
    for (auto _ : state)
        benchmark::DoNotOptimize(shop.floor.getSOs().findName("Last"));
}

void changeOneMaterial(benchmark::State& state)
{
    Shop shop(state.range(0));
    float factor = 0;
    for (auto _ : state)
        shop.universe.materials.getFirst()->setSpecular(factor = 1 - factor);
}

void searchEqualMaterials(benchmark::State& state)
{
    Shop shop(state.range(0));
    float scale = 0;
    for (QorMaterial& material : shop.universe.materials)
        material.setScale(++scale);
    for (auto _ : state)
        benchmark::DoNotOptimize(shop.universe.materials.hasDuplicates());
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// A product on a hook of another one, which moves to and fro.
void moveOneHookedParent(benchmark::State& state)
{
    Shop shop(state.range(0));
    SO &parent = *shop.floor.getSOs().getFirst(), &child = *shop.floor.getSOs().getLast();
    QorObject& product = *parent.getObject();
    child.attachTo(parent, product.newParentHook(), product.newChildHook());
    float place = 0;
    for (auto _ : state) {
        parent.setPosition({place = 1 - place, 0, 0});
        benchmark::DoNotOptimize(child.getMatrix());
    }
}

void measureWholeScene(benchmark::State& state)
{
    Shop shop(state.range(0));
    float place = 0;
    for (auto _ : state) {
        shop.floor.getSOs().getFirst()->setPosition({place = 1 - place, 0, 0});
        benchmark::DoNotOptimize(shop.floor.getBox());
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// What a change costs until the workers can start to draw.
template <class Change>
void startFramesAfter(benchmark::State& state, Change change)
{
    Shop shop(state.range(0));
    float value = 0;
    for (auto _ : state) {
        change(shop, value = 1 - value);
        finishUniverseLoad(shop.universe);
        benchmark::DoNotOptimize(shop.floor.getPlacedInstances().data());
    }
}

void startFrameAfterOneMoved(benchmark::State& state)
{
    startFramesAfter(state, [middle = state.range(0) / 2](Shop& shop, float value) {
        shop.floor.getSOs().nodeAt(static_cast<std::size_t>(middle))->setPosition({value, 0, 0});
    });
}

void startFrameAfterOneSelected(benchmark::State& state)
{
    startFramesAfter(state, [middle = state.range(0) / 2](Shop& shop, float value) {
        shop.floor.getSOs().nodeAt(static_cast<std::size_t>(middle))->setSelected(value > 0);
    });
}

void startFrameAfterAllMoved(benchmark::State& state)
{
    startFramesAfter(state, [](Shop& shop, float value) {
        for (SO& instance : shop.floor.getSOs())
            instance.setPosition({value, instance.getPosition().y, 0});
    });
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void startFrameAfterOneRemoved(benchmark::State& state)
{
    startFramesAfter(state, [](Shop& shop, float) {
        SO& instance = *shop.floor.getSOs().getFirst();
        shop.floor.duplicateSO(instance);
        instance.releaseHookAssociations();
    });
}

// All instances wear the same material.
void changeASharedMaterial(benchmark::State& state)
{
    Shop shop(state.range(0));
    QorMaterial& shared = *shop.universe.materials.getFirst();
    for (SO& instance : shop.floor.getSOs())
        instance.setMaterial(&shared);
    float factor = 0;
    for (auto _ : state)
        shared.setSpecular(factor = 1 - factor);
}

// As many faces as objects that show them.
void changeASharedMesh(benchmark::State& state)
{
    QorUniverse universe;
    QorShape& mesh = universe.shapes.add("Shared");
    for (std::int64_t i = 0; i < state.range(0); ++i) {
        mesh.addFace({});
        universe.objects.add("Object").setShape(&mesh);
    }
    for (auto _ : state) {
        mesh.touch();
        for (const QorObject& object : universe.objects)
            benchmark::DoNotOptimize(object.getBox());
    }
}

// The first one, once undo is on.
void takeFirstSnapshot(benchmark::State& state)
{
    Shop shop(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(QorUniMemento(shop.universe));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// One thing is moved, and goes back.
void moveAndTakeBack(benchmark::State& state)
{
    Shop shop(state.range(0));
    SO& moved = *shop.universe.firstTopObject()->getSOs().getFirst();
    const QorUniMemento first(shop.universe);
    for (auto _ : state) {
        QorUniMemento before(shop.universe);
        moved.setPosition(moved.getPosition() + Vect3{1, 0, 0});
        benchmark::DoNotOptimize(before.isOutdated(shop.universe));
        before.restoreIn(shop.universe);
    }
}

void restoreSnapshot(benchmark::State& state)
{
    Shop shop(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        QorUniMemento memento(shop.universe);
        state.ResumeTiming();
        benchmark::DoNotOptimize(memento.restore(shop.universe));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void sizes(benchmark::internal::Benchmark* benchmark) { benchmark->RangeMultiplier(10)->Range(100, 10000); }

BENCHMARK(buildAndDeleteShop)->Apply(sizes);
BENCHMARK(removeAllInstances)->Apply(sizes);
BENCHMARK(findInstanceByName)->Apply(sizes);
BENCHMARK(changeOneMaterial)->Apply(sizes);
BENCHMARK(searchEqualMaterials)->Apply(sizes);
BENCHMARK(moveOneHookedParent)->Apply(sizes);
BENCHMARK(measureWholeScene)->Apply(sizes);
BENCHMARK(changeASharedMesh)->Apply(sizes);
BENCHMARK(changeASharedMaterial)->Apply(sizes);

BENCHMARK(takeFirstSnapshot)->Apply(sizes);
BENCHMARK(moveAndTakeBack)->Apply(sizes);
BENCHMARK(restoreSnapshot)->Apply(sizes);

void manyInstances(benchmark::internal::Benchmark* benchmark)
{
    benchmark->RangeMultiplier(10)->Range(1000, 100000);
}

BENCHMARK(startFrameAfterOneMoved)->Apply(manyInstances);
BENCHMARK(startFrameAfterOneSelected)->Apply(manyInstances);
BENCHMARK(startFrameAfterOneRemoved)->Apply(manyInstances);
BENCHMARK(startFrameAfterAllMoved)->Apply(manyInstances);

} // namespace
} // namespace qorin
