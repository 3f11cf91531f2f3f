// Saving and opening a shop: the time for each instance, which should not grow with their number.
#include "files/model_records.h"
#include "files/model_stream.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {

namespace {

std::unique_ptr<TruePicture> makeLabel(int product)
{
    auto picture = std::make_unique<TruePicture>(PictureSize{128, 128});
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 3 * 128; ++x)
            picture->pixels().row(y)[x] = static_cast<std::uint8_t>(x * y / (product + 1));
    return picture;
}

// A hundred products with their labels, on shelves where they hang in twenties.
std::unique_ptr<QorUniverse> makeShop(int instances)
{
    auto universe = std::make_unique<QorUniverse>();
    constexpr int Products = 100, OnShelf = 20;
    std::vector<QorObject*> products;
    for (int i = 0; i < Products; ++i) {
        QorPicture& label = universe->pictures.add("Label");
        label.setPicture(makeLabel(i));
        universe->materials.add("Print").setPicture(QorMaterial::Texture, &label);
        products.push_back(&buildBoxObject(*universe, {0.1f, 0.1f, 0.2f}, "Product"));
        products.back()->addChildHook(1, {}, {}, true, true);
    }
    QorObject& board = buildBoxObject(*universe, {0.4f, 2, 0.02f}, "Board");
    ParentHookReference& hook = board.addParentHook(1, {}, {}, false);
    QorObject& shop = universe->objects.add("Shop");
    SO* shelf = nullptr;
    for (int i = 0; i < instances; ++i) {
        if (i % OnShelf == 0) {
            shelf = shop.createSO(&board);
            shelf->setPosition({0, static_cast<float>(i / 1000), static_cast<float>(i / 50 % 20)});
            continue;
        }
        QorObject& product = *products[static_cast<std::size_t>(i * 7 % Products)];
        SO& instance = *shop.createSO(&product);
        instance.setMaterial(universe->materials.nodeAt(static_cast<std::size_t>(i * 7 % Products) + 1));
        instance.attachTo(*shelf, hook, *product.getChildHooks().getFirst());
        instance.setPosition({0, static_cast<float>(i % OnShelf) * 0.1f, 0});
    }
    return universe;
}

std::vector<std::uint8_t> save(QorUniverse& universe)
{
    ModelWriter writer(universe, nullptr, ModelForm::File);
    writeModel(writer);
    return packModelStream(writer);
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
