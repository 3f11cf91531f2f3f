#include "benchmark_host.h"
#include "core/numbers.h"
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

#include <filesystem>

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
        refresh(); // what the first one has changed
    }

    SO& put(SO& shelf, float middle)
    {
        QorObject& product = makeProductObject(universe, {.texts = {}, .size = {100, 36, 150}});
        SO& item = *planogram.createSO(&makeProductColumn(product, universe, {}));
        item.setPosition({shelf.getBox().max.x, middle, shelf.getBox().max.z});
        hookTo(item, shelf);
        return item;
    }

    void refresh() { view.update(planogram, {.fontName = "Sans", .fontSize = 20}); }

    QorUniverse universe;
    QorObject& planogram = universe.objects.add("scene");
    SchematicView view;
    SO* last = nullptr; // of the products
};

// The user drops a product between two others, which give way.
void seatProduct(benchmark::State& state)
{
    FilledBays bays(state.range(0));
    ItemPlaces places;
    places.note(bays.planogram.getSOsFromHighest());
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
    ItemPlaces places;
    places.note(bays.planogram.getSOsFromHighest());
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
    for (auto _ : state) {
        bays.last->touch();
        bays.refresh();
    }
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("products")->Arg(100)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMicrosecond);
}
BENCHMARK(seatProduct)->Apply(sizes);
BENCHMARK(dragProduct)->Apply(sizes);
BENCHMARK(refreshPlanogram)->Apply(sizes);

// What a host builds with statements: bays of four shelves, with 25 products on each.
class Wall {
public:
    enum Products { Alike, Different };

    Wall(BenchmarkHost& host, std::int64_t count, Products products = Alike)
        : host_(host),
          products_(products)
    {
        for (const char* const statement :
             {"Player SetPlanoEnabled 1", "Plano NewProject", "Plano SetBayDistanceBetweenShelves 32",
              "UI SetActivity PlanoSODragWorldYZ", "Object New", "Object[1] Name 'Tea'",
              "Object SetCurrent 'Tea'", "Object UserData 'type=product,name=Tea'", "Mesh New",
              "Mesh SetCurrent 0"})
            host_.run(statement);
        // A single face, as high and as wide as a packet, of which there is room for one on its side.
        for (const char* const corner : {"0,-18,-40", "0,18,-40", "0,18,40", "-80,-18,40"})
            host_.run("Vertex[" + host_.ask("Vertex New") + "] Position " + corner);
        const Str face = "Face[" + host_.ask("Face New") + "] ";
        for (const char* const corner : {"A 0", "B 1", "C 2", "D 3"})
            host_.run(face + corner);
        host_.run("Object Shape 0");
        host_.run("Object SetCurrent 'scene'");
        for (std::int64_t i = 0; i < count; ++i)
            addProduct();
    }

    void addProduct()
    {
        const int shelf = count_ / 25, bay = shelf / 4;
        if (count_ % 100 == 0)
            host_.run("Plano AddBay");
        const Str name = "'Column " + intToText(count_) + "'";
        Str product = "Tea";
        if (products_ == Different) {
            product += " no. " + intToText(count_);
            host_.run("Object SetCurrent " + host_.ask("Object New"));
            host_.run("Object Name '" + product + "'");
            host_.run("Object UserData 'type=product,name=" + product + "'");
            host_.run("Object Shape 0");
        }
        host_.run("Object SetCurrent " + host_.ask("Object New"));
        host_.run("Object Name " + name);
        host_.run("Object UserData 'type=ProductColumn'");
        host_.run("Instance New '" + product + "'");
        host_.run("ChildHook New");
        host_.run("ChildHook[0] Class 1000");
        host_.run("Object SetCurrent 'scene'");
        const Str instance = host_.ask("Instance New " + name);
        host_.run("Instance[" + instance + "] Position 345," +
                  intToText(1000 * bay + 40 + 38 * (count_ % 25)) + ',' + intToText(65 + 330 * (shelf % 4)));
        host_.run("Instance SetCurrent " + instance);
        host_.run("Plano SetProdCount 0"); // and it hangs on what is nearest
        ++count_;
    }

private:
    BenchmarkHost& host_;
    const Products products_;
    int count_ = 0;
};

template <class Change>
void changeWall(benchmark::State& state, Change change)
{
    const auto host = BenchmarkHost::make(state);
    if (!host)
        return;
    Wall wall(*host, state.range(0));
    host->run("Player SetUndoEnabled 1");
    for (auto _ : state)
        change(*host);
}

void buildWall(benchmark::State& state)
{
    for (auto _ : state) {
        const auto host = BenchmarkHost::make(state);
        if (!host)
            return;
        Wall(*host, state.range(0));
    }
}

// Fifty, so that few of them stand in a new bay.
void addToWall(benchmark::State& state)
{
    const auto host = BenchmarkHost::make(state);
    if (!host)
        return;
    Wall wall(*host, state.range(0) - 50);
    for (auto _ : state)
        for (int i = 0; i < 50; ++i)
            wall.addProduct();
}

// Each of a shop should cost what the first ones do.
void addBays(benchmark::State& state)
{
    addThousandElements(
        state,
        [](BenchmarkHost& host) { host.run("Player SetPlanoEnabled 1"), host.run("Plano NewProject"); },
        [](BenchmarkHost& host, int) { host.run("Plano AddBay"); });
}

void turnInWall(benchmark::State& state)
{
    changeWall(state, [](BenchmarkHost& host) { host.run("Plano RotateProductLeft"); });
}

void turnAndTakeBack(benchmark::State& state)
{
    changeWall(state, [](BenchmarkHost& host) {
        host.run("Plano RotateProductLeft");
        host.run("Model Undo");
    });
}

// As the menu does it. The last of them, so that nobody has to move.
void deleteFromWall(benchmark::State& state)
{
    changeWall(state, [&](BenchmarkHost& host) {
        host.run("SO Destroy");
        host.run("Plano EnforceConstraints");
        state.PauseTiming();
        host.run("Model Undo");
        host.run("Instance SetCurrent " + intToText(textToInt(host.ask("Instance GetCount")) - 1));
        state.ResumeTiming();
    });
}

// From the undo until the user sees it.
void seeTakenBack(benchmark::State& state)
{
    changeWall(state, [&](BenchmarkHost& host) {
        state.PauseTiming();
        host.run("Plano RotateProductLeft");
        host.waitForFrame();
        state.ResumeTiming();
        host.run("Model Undo");
        host.waitForFrame();
    });
}

// From the statement until the user sees the names.
void seeNames(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        const auto host = BenchmarkHost::make(state);
        if (!host)
            return;
        Wall(*host, state.range(0), Wall::Different);
        host->waitForFrame();
        state.ResumeTiming();
        host->run("Plano ToggleSchematicView");
        host->waitForFrame();
    }
}

// Once the user has seen the names, or before.
void saveWall(benchmark::State& state, bool hasNames)
{
    const auto host = BenchmarkHost::make(state);
    if (!host)
        return;
    Wall(*host, state.range(0), Wall::Different);
    if (hasNames)
        host->run("Plano ToggleSchematicView");
    host->waitForFrame();
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "wall_benchmark.qmo";
    for (auto _ : state)
        host->run("Model Save '" + file.native() + "'");
    state.counters["bytes"] = static_cast<double>(std::filesystem::file_size(file));
    std::filesystem::remove(file);
}

void wallSizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("products")->Arg(100)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(buildWall)->Apply(wallSizes);
BENCHMARK(addToWall)->Apply(wallSizes)->Iterations(1);
BENCHMARK(addBays)->ArgName("behind")->Arg(0)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(turnInWall)->Apply(wallSizes);
BENCHMARK(turnAndTakeBack)->Apply(wallSizes);
BENCHMARK(deleteFromWall)->Apply(wallSizes);
BENCHMARK(seeTakenBack)->Apply(wallSizes);
BENCHMARK(seeNames)->Apply(wallSizes)->Iterations(1);
BENCHMARK_CAPTURE(saveWall, plain, false)->Apply(wallSizes);
BENCHMARK_CAPTURE(saveWall, named, true)->Apply(wallSizes);

} // namespace
} // namespace qorin
