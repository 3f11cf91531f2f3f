// Last year's sales, from the text of their file to the tables of the best sellers. Each line is a product of
// its own, and a hundred of them are a category.
#include "core/numbers.h"
#include "plano/plano_prefs.h"
#include "reports/assortment_report.h"
#include "reports/sales_file.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

const PlanoValues Choices = [] {
    PlanoValues choices;
    choices.salesReferenceColumn = 1;
    choices.salesBrandColumn = 2;
    choices.salesCategoryColumn = 3;
    choices.salesDescriptionColumn = 4;
    choices.salesQuantityColumn = 5;
    choices.salesRevenueColumn = 6;
    return choices;
}();

Str makeSales(std::int64_t lines)
{
    Str text = "Reference\tBrand\tCategory\tDescription\tQuantity\tRevenue\n";
    for (std::int64_t i = 0; i < lines; ++i) {
        const Str number = intToText(i * 7919 % 1'000'003);
        text += number + "\tBrand " + intToText(i % 300) + "\tCategory " + intToText(i % (lines / 100)) +
                "\tSomething for breakfast " + number + '\t' + intToText(i % 977) + '\t' + number + ".95\n";
    }
    return text;
}

void readSales(benchmark::State& state)
{
    const Str text = makeSales(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(readSalesFile(text, Choices));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void writeTables(benchmark::State& state)
{
    const AssortmentStats stats = readSalesFile(makeSales(state.range(0)), Choices);
    for (auto _ : state) {
        benchmark::DoNotOptimize(writeAnalysis(stats.all, Choices, WSSheet::Html));
        for (const CategoryStats& category : stats.categories)
            benchmark::DoNotOptimize(writeAnalysis(category, Choices, WSSheet::Html));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void summarise(benchmark::State& state)
{
    const AssortmentStats stats = readSalesFile(makeSales(state.range(0)), Choices);
    for (auto _ : state)
        benchmark::DoNotOptimize(writeSummary(stats, 0.8f));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("lines")->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(readSales)->Apply(sizes);
BENCHMARK(writeTables)->Apply(sizes);
BENCHMARK(summarise)->Apply(sizes);

} // namespace
} // namespace qorin
