#include "plano/bays.h"
#include "plano/generator.h"
#include "plano/item_places.h"
#include "plano/mounting.h"
#include "plano/product_boxes.h"
#include "plano/schematic_view.h"
#include "plano/seating.h"
#include "plano/tool_catalogue.h"
#include "plano/working_sets.h"
#include "platform/desktop.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

// Bays of four shelves, with 25 products on each.
struct FilledBays {
    explicit FilledBays(std::int64_t products)
    {
        constexpr int OnAShelf = 25, OnABay = 4 * OnAShelf;
        for (std::int64_t i = 0; i < products; i += OnABay)
            makeBay(planogram, BayDesign());
        lineUpBays(planogram);
        for (const SO* const bay : baysOf(planogram))
            for (SO* const shelf : shelvesOf(*bay))
                for (int i = 0; i < OnAShelf; ++i)
                    last = &put(*shelf, shelf->getBox().min.y + 20 + 38 * static_cast<float>(i));
        refresh();
    }

    SO& put(SO& shelf, float middle)
    {
        QorObject& product = makeProductObject(universe, {.texts = {}, .size = {100, 36, 150}});
        SO& item = *planogram.createSO(&makeProductColumn(product, universe, {}));
        item.setPosition({shelf.getBox().max.x, middle, shelf.getBox().max.z});
        hookTo(item, shelf);
        return item;
    }

    void refresh() { view.update(planogram, {.fontName = "Sans", .fontSize = 20}, false); }

    QorUniverse universe;
    QorObject& planogram = universe.objects.add("scene");
    SchematicView view;
    SO* last = nullptr; // of the products
};

// The user drops a product between two others, which give way.
void seatProduct(benchmark::State& state)
{
    FilledBays bays(state.range(0));
    const ItemPlaces places(bays.planogram);
    for (auto _ : state) {
        bays.last->setPosition(bays.last->getPosition() + Vect3{0, -100, 0});
        benchmark::DoNotOptimize(seatOnShelf(bays.planogram, *bays.last, Seating::MoveItem));
        state.PauseTiming();
        places.putBack();
        state.ResumeTiming();
    }
}

// One step of a drag: all who gave way come back, and others give way.
void dragProduct(benchmark::State& state)
{
    FilledBays bays(state.range(0));
    const ItemPlaces places(bays.planogram);
    const Vect3 start = bays.last->getAbsolutePosition();
    float way = 0;
    for (auto _ : state) {
        places.putBack();
        bays.last->detachFromParent();
        way = way < 800 ? way + 10 : 0;
        bays.last->setPosition(start - Vect3{0, way, 0});
        seatOnShelf(bays.planogram, *bays.last, Seating::KeepItem);
    }
}

// What a tick does after any change.
void refreshPlanogram(benchmark::State& state)
{
    if (!joinDesktop())
        return state.SkipWithError("there is no desktop");
    FilledBays bays(state.range(0));
    for (auto _ : state)
        bays.refresh();
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("products")->Arg(100)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMicrosecond);
}
BENCHMARK(seatProduct)->Apply(sizes);
BENCHMARK(dragProduct)->Apply(sizes);
BENCHMARK(refreshPlanogram)->Apply(sizes);

} // namespace
} // namespace qorin
