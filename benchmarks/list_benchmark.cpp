#include "core/list.h"
#include "core/numbers.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

namespace qorin {
namespace {

constexpr bool AllEqual = true;

// Hosts name their nodes in two ways: one by one, or all the same.
Str nameOf(std::int64_t i, bool equal) { return equal ? "OBJECT" : "Item" + intToText(i); }

void fill(List<Node>& list, std::int64_t count, bool equal)
{
    for (std::int64_t i = 0; i < count; ++i)
        list.addTail(std::make_unique<Node>(nameOf(i, equal)));
    list.findName("");
}

void addToNamedList(benchmark::State& state, bool equal)
{
    for (auto _ : state) {
        List<Node> list;
        fill(list, 1, equal);
        for (std::int64_t i = 1; i < state.range(0); ++i)
            list.addTail(std::make_unique<Node>(nameOf(i, equal)));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void findInNamedList(benchmark::State& state, bool equal)
{
    List<Node> list;
    fill(list, state.range(0), equal);
    std::int64_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(list.findName(nameOf(i++ % state.range(0), equal)));
    state.SetItemsProcessed(state.iterations());
}

// Every second node from the front, then the rest from the back.
void removeFromNamedList(benchmark::State& state, bool equal)
{
    for (auto _ : state) {
        state.PauseTiming();
        List<Node> list;
        fill(list, state.range(0), equal);
        bool odd = false;
        state.ResumeTiming();
        for (Node& node : list)
            if ((odd = !odd))
                list.remove(node);
        while (Node* last = list.getLast())
            list.remove(*last);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// One goes at the front, one comes at the end, and its position is asked for.
void replaceOldestNode(benchmark::State& state)
{
    List<Node> list;
    fill(list, state.range(0), AllEqual);
    for (auto _ : state) {
        list.remove(*list.getFirst());
        benchmark::DoNotOptimize(list.position(list.addTail(std::make_unique<Node>())));
    }
    state.SetItemsProcessed(state.iterations());
}

// Names that end in a letter, each with numbers of its own, as in a copied scene.
void giveUniqueNames(benchmark::State& state, bool equal)
{
    for (auto _ : state) {
        List<Node> list;
        for (std::int64_t i = 0; i < state.range(0); ++i)
            list.addTail(std::make_unique<Node>(list.makeUniqueName(nameOf(i, equal) + "x")));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

enum Order { Forwards, Backwards, AtRandom };

// Every node gets the name that others have, and is looked for under it.
void renameInNamedList(benchmark::State& state, Order order)
{
    for (auto _ : state) {
        state.PauseTiming();
        List<Node> list;
        fill(list, state.range(0), !AllEqual);
        std::vector<Node*> nodes;
        for (Node& node : list)
            nodes.push_back(&node);
        if (order == Backwards)
            std::reverse(nodes.begin(), nodes.end());
        else if (order == AtRandom)
            std::shuffle(nodes.begin(), nodes.end(), std::minstd_rand());
        state.ResumeTiming();
        for (Node* node : nodes) {
            node->setName("Bottle");
            benchmark::DoNotOptimize(list.findName("Bottle"));
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void sizes(benchmark::internal::Benchmark* benchmark) { benchmark->RangeMultiplier(10)->Range(100, 10000); }

BENCHMARK_CAPTURE(addToNamedList, own_names, !AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(addToNamedList, equal_names, AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(findInNamedList, own_names, !AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(findInNamedList, equal_names, AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(removeFromNamedList, own_names, !AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(removeFromNamedList, equal_names, AllEqual)->Apply(sizes);
BENCHMARK(replaceOldestNode)->Apply(sizes);
BENCHMARK_CAPTURE(renameInNamedList, forwards, Forwards)->Apply(sizes);
BENCHMARK_CAPTURE(renameInNamedList, backwards, Backwards)->Apply(sizes);
BENCHMARK_CAPTURE(renameInNamedList, at_random, AtRandom)->Apply(sizes);
BENCHMARK_CAPTURE(giveUniqueNames, own_names, !AllEqual)->Apply(sizes);
BENCHMARK_CAPTURE(giveUniqueNames, equal_names, AllEqual)->Apply(sizes);

} // namespace
} // namespace qorin
