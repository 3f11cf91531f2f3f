#include "objects/qor_object.h"
#include "scene/qor_material.h"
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

void sizes(benchmark::internal::Benchmark* benchmark) { benchmark->RangeMultiplier(10)->Range(100, 10000); }

BENCHMARK(buildAndDeleteShop)->Apply(sizes);
BENCHMARK(removeAllInstances)->Apply(sizes);
BENCHMARK(findInstanceByName)->Apply(sizes);
BENCHMARK(changeOneMaterial)->Apply(sizes);
BENCHMARK(searchEqualMaterials)->Apply(sizes);
BENCHMARK(moveOneHookedParent)->Apply(sizes);
BENCHMARK(measureWholeScene)->Apply(sizes);
BENCHMARK(changeASharedMesh)->Apply(sizes);

} // namespace
} // namespace qorin
