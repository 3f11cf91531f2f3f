#include "render/sample_grids.h"

#include "render/sample_pattern.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

// The quarters of a pixel, and what each of them adds in the three passes that follow the first one. Within a
// pixel no two of the sixteen samples share a row or a column of sixteenths, so edges of any slope come out
// even. Measured in quarters.
constexpr int Quarters = 4, Passes = 1 + Refinement::Passes;
constexpr Vect2 AdaptivePlaces[Quarters][Passes] = {
    {{0.8125f, 0.3125f}, {0.1875f, 0.1875f}, {0.4375f, 0.9375f}, {0.6875f, 0.6875f}},
    {{0.8125f, 0.8125f}, {0.1875f, 0.4375f}, {0.5625f, 0.5625f}, {0.9375f, 0.0625f}},
    {{0.3125f, 0.3125f}, {0.0625f, 0.9375f}, {0.5625f, 0.5625f}, {0.9375f, 0.6875f}},
    {{0.3125f, 0.8125f}, {0.0625f, 0.0625f}, {0.4375f, 0.4375f}, {0.6875f, 0.1875f}}};

// The best that four samples alone can do.
constexpr Vect2 FewPlaces[Quarters] = {{0.75f, 0.25f}, {0.75f, 0.75f}, {0.25f, 0.25f}, {0.25f, 0.75f}};

// Less than this is not seen.
constexpr float LeastJitter = 0.01f;

void findSteps(SampleGrid& grid)
{
    grid.stepBits = 2;
    grid.lowest = 1;
    grid.highest = 0;
    const auto add = [&](float place) {
        const float step = place * static_cast<float>(1 << grid.stepBits), part = step - std::floor(step);
        grid.lowest = std::min(grid.lowest, part);
        grid.highest = std::max(grid.highest, part);
    };
    for (int group = 0; group < grid.groups; ++group) {
        std::ranges::for_each(grid.x[group], add);
        std::ranges::for_each(grid.y[group], add);
    }
}

} // namespace

RefinedSamples refinedSamples(bool isAdaptive, float jitter)
{
    constexpr int CellQuarters = 16; // across a cell
    // The passes lie one above the other, so that each gets random numbers of its own.
    SamplePattern pattern(CellQuarters, CellQuarters * Passes);
    for (int row = 0; row < pattern.height(); ++row) {
        for (int column = 0; column < pattern.width(); ++column) {
            const int quarter = row % 2 * 2 + column % 2, pass = row / CellQuarters;
            const Vect2 place = isAdaptive ? AdaptivePlaces[quarter][pass] : FewPlaces[quarter];
            pattern.setOffset(column, row,
                              place + Vect2{static_cast<float>(column), static_cast<float>(row)});
        }
    }
    if (jitter >= LeastJitter)
        pattern.jitter(jitter);

    RefinedSamples samples;
    for (int pass = 0; pass < Passes; ++pass) {
        SampleGrid& grid = pass ? samples.others[pass - 1] : samples.first;
        grid.isRegular = jitter < LeastJitter;
        grid.groups = SampleGrid::RefinedGroups;
        for (int group = 0; group < SampleGrid::RefinedGroups; ++group) {
            for (int lane = 0; lane < 8; ++lane) {
                const int pixelRow = group / 4, pixelColumn = group % 4 * 2 + lane / 4, quarter = lane % 4;
                const int row = pass * CellQuarters + pixelRow * 2 + quarter / 2;
                const Vect2 place = pattern.position(pixelColumn * 2 + quarter % 2, row);
                grid.x[group][lane] = place.x / 2;
                grid.y[group][lane] = (place.y - static_cast<float>(pass * CellQuarters)) / 2;
            }
        }
        findSteps(grid);
    }
    return samples;
}

} // namespace qorin
