// What it costs to let go of one object among many. The time for each stays the same, however many there are.
#include "core/links.h"
#include "core/type.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace qorin {
namespace {

class Part : public virtual Obj {
public:
    Link<Part> next{*this};
    Link<Part> owner{*this};
    Links<Part> parts{*this};
};

using Parts = std::vector<Part*>;

Parts listOf(std::int64_t count, const Ref<Part>& owner)
{
    Parts parts;
    while (std::ssize(parts) < count) {
        owner->parts.add(create<Part>());
        parts.push_back(owner->parts.last());
    }
    return parts;
}

// Each part also holds its owner, which makes it one of those that could keep it.
Parts starOf(std::int64_t count, const Ref<Part>& owner)
{
    const Parts parts = listOf(count, owner);
    for (Part* const part : parts)
        part->owner = owner;
    return parts;
}

Parts chainOf(std::int64_t count, const Ref<Part>& owner)
{
    Parts parts;
    for (Ref<Part> last = owner; std::ssize(parts) < count; last = last->next) {
        last->next = create<Part>();
        parts.push_back(last->next.get());
    }
    return parts;
}

// The usual case: a function held an object for a moment that its owner keeps anyway.
void letGoOfWhatStays(benchmark::State& state, Parts (*make)(std::int64_t, const Ref<Part>&))
{
    const Ref<Part> owner = create<Part>();
    const Parts parts = make(state.range(0), owner);
    for (auto _ : state)
        for (Part* const part : parts)
            Ref<Part> held = part;
    state.SetItemsProcessed(state.iterations() * state.range(0));
    owner->destroy();
}

void letGoOfWhatGoes(benchmark::State& state, Parts (*make)(std::int64_t, const Ref<Part>&))
{
    for (auto _ : state) {
        state.PauseTiming();
        Ref<Part> owner = create<Part>();
        make(state.range(0), owner);
        state.ResumeTiming();
        owner = nullptr;
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

#define AT_ALL_SIZES(function, make)                                                                         \
    BENCHMARK_CAPTURE(function, make, make)->RangeMultiplier(10)->Range(100, 10'000)

AT_ALL_SIZES(letGoOfWhatStays, listOf);
AT_ALL_SIZES(letGoOfWhatStays, starOf);
AT_ALL_SIZES(letGoOfWhatStays, chainOf);
AT_ALL_SIZES(letGoOfWhatGoes, listOf);
AT_ALL_SIZES(letGoOfWhatGoes, starOf);
AT_ALL_SIZES(letGoOfWhatGoes, chainOf);

} // namespace
} // namespace qorin
