// Saving and opening a shop: the time for each instance, which should not grow with their number.
#include "files/model_records.h"
#include "files/model_stream.h"
#include "objects/mesh_shapes.h"
#include "objects/qor_object.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {

namespace {

// A hundred products, on shelves that are filled with them.
std::unique_ptr<QorUniverse> makeShop(int instances)
{
    auto universe = std::make_unique<QorUniverse>();
    constexpr int Products = 100;
    std::vector<QorObject*> products;
    for (int i = 0; i < Products; ++i)
        products.push_back(&universe->objects.add("Product" + std::to_string(i)));
    QorObject& shop = universe->objects.add("Shop");
    for (int i = 0; i < instances; ++i) {
        SO& instance = *shop.createSO(products[static_cast<std::size_t>(i % Products)]);
        instance.setPosition({static_cast<float>(i % 317) * 0.31f, static_cast<float>(i % 53) * 0.27f,
                              static_cast<float>(i / 1000)});
    }
    return universe;
}

std::vector<std::uint8_t> save(QorUniverse& universe)
{
    ModelWriter writer(universe, nullptr, ModelForm::File);
    writeModel(writer);
    return *packModelStream(writer);
}

void saveModel(benchmark::State& state)
{
    const auto universe = makeShop(static_cast<int>(state.range(0)));
    std::size_t size = 0;
    for (auto _ : state)
        size = save(*universe).size();
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK(saveModel)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);

void openModel(benchmark::State& state)
{
    const auto stored = save(*makeShop(static_cast<int>(state.range(0))));
    for (auto _ : state) {
        LoadSession session;
        const auto stream = ModelStream::open(stored, session);
        benchmark::DoNotOptimize(readModel(*stream, {}, session));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(openModel)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);

} // namespace

} // namespace qorin
