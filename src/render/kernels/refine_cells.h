// Gives a cell sixteen samples a pixel in place of four where an edge in it shows: the cell is drawn three
// more times with its samples elsewhere, and each sample becomes the mean of its four colours.
//
//     CellRefiner<Groups> refiner(frame.refinement, memory);
//     if (refiner.findCells())
//         for (const SampleGrid& samples : frame.refinement.samples) {
//             draw(samples, refiner.leftOut());
//             refiner.addPass();
//         }
#pragma once

#include "render/kernels/lanes.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class CellRefiner {
public:
    CellRefiner(const Refinement& refinement, TileMemory& memory) : refinement_(refinement), memory_(memory)
    {
    }

    // Looks at a tile whose samples have their colours. False when it is good as it is.
    bool findCells()
    {
        bool isAny = false;
        for (int row = 0; row < CellsAcross; ++row) {
            leftOut_[row] = 0;
            for (int column = 0; column < CellsAcross; ++column) {
                if (hasEdge(row, column) && isSharp(row, column)) {
                    forEachGroup(row, column, [](F8 colour, F8) { return min(colour, all(1)); });
                    isAny = true;
                } else {
                    leftOut_[row] = static_cast<std::uint8_t>(leftOut_[row] | 1u << column);
                }
            }
        }
        return isAny;
    }

    // A bit for each cell of a row that is not drawn again.
    const std::uint8_t (&leftOut() const)[CellsAcross] { return leftOut_; }

    // Call it after each pass.
    void addPass()
    {
        const bool isLast = ++passes_ == Refinement::Passes;
        const float share = isLast ? 1.0f / (1 + Refinement::Passes) : 1;
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                if (!(leftOut_[row] >> column & 1))
                    forEachGroup(row, column,
                                 [share](F8 colour, F8 sum) { return (min(colour, all(1)) + sum) * share; });
    }

private:
    static int firstGroupOf(int row, int column) { return (row * CellsAcross + column) * Groups; }

    // Only where more than one thing is seen. What a single surface shows is smooth enough by itself.
    bool hasEdge(int row, int column) const
    {
        return memory_.cells.face[row][column] == TileCells::Mixed || memory_.cells.layer[row][column];
    }

    bool isSharp(int row, int column) const
    {
        constexpr float Weights[] = {1.33f, 1, 2};
        for (int channel = 0; channel < 3; ++channel) {
            const float* const colours = memory_.colours[channel].items + firstGroupOf(row, column) * 8;
            F8 lowest = load(colours), highest = lowest;
            for (int group = 1; group < Groups; ++group) {
                lowest = min(load(colours + 8 * group), lowest);
                highest = max(load(colours + 8 * group), highest);
            }
            const float most = largest(highest);
            if ((most < 1 ? most : 1) - smallest(lowest) >= Weights[channel] * refinement_.threshold)
                return true;
        }
        return false;
    }

    template <class Sum>
    void forEachGroup(int row, int column, const Sum& sum)
    {
        for (int channel = 0; channel < 3; ++channel) {
            for (int group = 0; group < Groups; ++group) {
                const int place = (firstGroupOf(row, column) + group) * 8;
                float* const colours = memory_.colours[channel].items + place;
                float* const sums = memory_.sums[channel] + place;
                const F8 value = sum(load(colours), load(sums));
                store(sums, value);
                store(colours, value);
            }
        }
    }

    const Refinement& refinement_;
    TileMemory& memory_;
    std::uint8_t leftOut_[CellsAcross];
    int passes_ = 0;
};

} // namespace qorin::QORIN_LEVEL
