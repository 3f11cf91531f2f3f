// Statements a second, as a host sees them: with the handle, the encodings and the result.
#include "core/numbers.h"
#include "platform/desktop.h"
#include "qorin3dsharp.h"

#include <QWidget>
#include <benchmark/benchmark.h>

#include <memory>

namespace qorin {
namespace {

// A host with a player in its window.
class Host {
public:
    ~Host() { DestroyQorinPlayer(player_); }

    void run(const Str& statement) { QorinFreeText(QorinPlayerDo(player_, statement.c_str())); }

    // Without a desktop there is no host.
    static std::unique_ptr<Host> make(benchmark::State& state)
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        if (joinDesktop())
            return std::make_unique<Host>();
        state.SkipWithError("there is no desktop");
        return nullptr;
    }

private:
    QWidget window_;
    void* const player_ =
        CreateQorinPlayer(reinterpret_cast<void*>(window_.winId()), nullptr, nullptr, nullptr);
};

void statement(benchmark::State& state, const char* text)
{
    const auto host = Host::make(state);
    if (!host)
        return;
    const Str statement = text;
    for (auto _ : state)
        host->run(statement);
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK_CAPTURE(statement, shortest, "Color GetCount");
BENCHMARK_CAPTURE(statement, answering, "Player GetVersion");
BENCHMARK_CAPTURE(statement, failing, "Color");

// A product as hosts place it: an object, and an instance of it with a name, a place and a material of its
// own. New elements are addressed by their index, then by their name.
void addProduct(Host& shop, std::int64_t number)
{
    const Str index = intToText(number);
    const Str material = "Material[" + index + "] ", instance = "Instance[" + index + "] ";
    const Str named = "Instance['Place " + index + "'] ";
    shop.run("Material New");
    shop.run(material + "Name 'Paint " + index + "'");
    shop.run(material + "Diffuse 0.5");
    shop.run("Object New");
    shop.run("Object[" + intToText(number + 1) + "] Name 'Product " + index + "'");
    shop.run("Instance New 'Product " + index + "'");
    shop.run(instance + "Name 'Place " + index + "'");
    shop.run(instance + "Material 'Paint " + index + "'");
    shop.run(named + "Position " + index + ",0,0");
    shop.run(named + "Orientation 90,0,0");
    shop.run(named + "GetAbsolutePosition");
}

// A thousand products more, in a shop that has so many already. Building one of 10,000 costs the same from
// the first thousand to the last.
void addThousandProducts(benchmark::State& state)
{
    const std::int64_t there = state.range(0);
    for (auto _ : state) {
        state.PauseTiming();
        auto shop = Host::make(state);
        if (!shop)
            return;
        for (std::int64_t number = 0; number < there; ++number)
            addProduct(*shop, number);
        state.ResumeTiming();
        for (std::int64_t number = there; number < there + 1000; ++number)
            addProduct(*shop, number);
        state.PauseTiming();
        shop.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(addThousandProducts)->Arg(0)->Arg(9000)->Unit(benchmark::kMillisecond);

// The room with the instance comes after all products of the catalogue.
void findInstance(benchmark::State& state)
{
    const auto shop = Host::make(state);
    if (!shop)
        return;
    for (std::int64_t number = 0; number < state.range(0); ++number)
        shop->run("Object New");
    shop->run("Object New");
    shop->run("Object SetCurrent " + intToText(state.range(0) + 1));
    shop->run("Instance New 0");
    shop->run("Instance[0] Name 'Door'");
    for (auto _ : state)
        shop->run("Instance['Door'] Position");
}
BENCHMARK(findInstance)->RangeMultiplier(10)->Range(100, 10000);

} // namespace
} // namespace qorin
