// Statements a second, as a host sees them: with the handle, the encodings and the result.
#include "benchmark_host.h"
#include "core/numbers.h"

namespace qorin {
namespace {

void statement(benchmark::State& state, const char* text)
{
    const auto host = BenchmarkHost::make(state);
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
void addProduct(BenchmarkHost& shop, int number)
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

void buildShop(benchmark::State& state)
{
    addThousandElements(
        state, [](BenchmarkHost&) {}, addProduct);
}
BENCHMARK(buildShop)->Apply(firstAndLastThousand);

// The object with the instance comes after all those of a catalogue.
void findInstance(benchmark::State& state)
{
    const auto shop = BenchmarkHost::make(state);
    if (!shop)
        return;
    const int products = static_cast<int>(state.range(0));
    for (int number = 0; number <= products; ++number)
        shop->run("Object New");
    shop->run("Object SetCurrent " + intToText(products + 1));
    shop->run("Instance New 0");
    shop->run("Instance[0] Name 'Door'");
    for (auto _ : state)
        shop->run("Instance['Door'] Position");
}
BENCHMARK(findInstance)->RangeMultiplier(10)->Range(100, 10000);

} // namespace
} // namespace qorin
