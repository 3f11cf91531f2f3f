// Smooths the edges in cells of a refined frame that PlainCells could not paint. Where nothing is
// transparent, EdgeSmoother does that alone. The others are drawn three more times with their samples
// elsewhere, and each sample becomes the mean of its four colours.
//
//     CellRefiner refiner(frame, memory);
//     ...                                       // refiner.smooth(row, column) for each cell
//     if (refiner.isAnyLeft())
//         for (const SampleGrid& samples : frame.refinement.samples) {
//             draw(samples, refiner.leftOut(), refiner.pixels());
//             refiner.addPass();
//         }
#pragma once

#include "render/kernels/smooth_edges.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

class CellRefiner {
public:
    CellRefiner(const FrameData& frame, ColorMemory& memory)
        : refinement_(frame.refinement),
          memory_(memory),
          smoother_(frame, memory)
    {
        std::memset(leftOut_, 0xFF, sizeof leftOut_);
    }

    // Looks at a cell whose samples have their colours, and smooths it where that can be done by itself. Else
    // it is to be drawn again.
    void smooth(int row, int column)
    {
        const bool isMixed = memory_.seen.cells.face[row][column] == TileCells::Mixed,
                   hasLayers = memory_.seen.cells.layer[row][column];
        std::uint8_t(&pixels)[CellSize] = pixels_.rows[row][column];
        // What a single surface shows is smooth enough by itself.
        bool isSharp = (isMixed || hasLayers) && findSharpPixels(row, column, pixels);
        if (!hasLayers && isSharp && showsFineMesh(row, column))
            isSharp = findOutlines(row, column, pixels);
        // EdgeSmoother knows where those lie that have none of the samples.
        const bool hasNarrow = isMixed && memory_.seen.cells.narrow[row][column];
        if ((hasNarrow && hasLayers) || (isMixed && sharesNarrow(row, column))) {
            std::memset(pixels, 0xFF, sizeof pixels);
            isSharp = true;
        }
        if (!isSharp && !hasNarrow)
            return;
        if (!hasLayers)
            return smoother_.smooth(row, column, pixels);
        changeColors(row, column, 1, [](F8 color, F8) { return color; });
        leftOut_[row] = static_cast<std::uint8_t>(leftOut_[row] & ~(1u << column));
        isAnyLeft_ = true;
    }

    // Whether there is a cell to be drawn again.
    bool isAnyLeft() const { return isAnyLeft_; }

    // A bit for each cell of a row that is not drawn again.
    const std::uint8_t (&leftOut() const)[CellsAcross] { return leftOut_; }

    // The pixels that are, in the others.
    const TilePixels& pixels() const { return pixels_; }

    // Call it after each pass.
    void addPass()
    {
        const bool isLast = ++passes_ == Refinement::Passes;
        const float share = isLast ? 1.0f / (1 + Refinement::Passes) : 1;
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                if (!(leftOut_[row] >> column & 1))
                    changeColors(row, column, share, [](F8 color, F8 sum) { return color + sum; });
    }

private:
    static constexpr int Groups = SampleGrid::RefinedGroups;

    static int firstGroupOf(int row, int column) { return (row * CellsAcross + column) * Groups; }

    // Those in a square of 2 x 2 pixels whose samples differ by more than the threshold.
    bool findSharpPixels(int row, int column, std::uint8_t (&pixels)[CellSize]) const
    {
        unsigned found[CellSize] = {};
        for (int channel = 0; channel < 3; ++channel) {
            const float* colors = memory_.colors[channel].data() + firstGroupOf(row, column) * 8;
            const float threshold = refinement_.thresholds[channel];
            Range8 below{};
            for (int y = 0; y < CellSize; ++y, colors += 4 * CellSize) {
                const Range8 range = findRange(colors);
                const Range8 both = y ? joined(below, range) : range;
                const unsigned sharp = bits(both.highest - both.lowest >= threshold);
                found[y ? y - 1 : 0] |= sharp | sharp << 1;
                found[y] |= sharp | sharp << 1;
                below = range;
            }
        }
        unsigned any = 0;
        for (int y = 0; y < CellSize; ++y) {
            pixels[y] = static_cast<std::uint8_t>(found[y]);
            any |= pixels[y];
        }
        return any;
    }

    // Whether a narrow face has some of the samples. It may lie between those of other pixels.
    bool sharesNarrow(int row, int column) const
    {
        const int count = memory_.seen.cells.shareCount[row][column];
        if (count == TileCells::NoShares)
            return false;
        for (int i = 0; i < count; ++i)
            if (memory_.seen.runs[memory_.seen.shares[row][column][i].face].isNarrow)
                return true;
        return false;
    }

    // Whether most faces of the cell are those of fine meshes, and there are many.
    bool showsFineMesh(int row, int column) const
    {
        const int entries = memory_.seen.cells.entries[row][column];
        if (entries <= EdgeSmoother::ManyFaces)
            return false;
        const int known = entries < TileCells::MostEntered ? entries : TileCells::MostEntered - 1;
        int shortCount = 0;
        for (int i = 1; i <= known; ++i)
            shortCount += !memory_.seen.runs[memory_.seen.cells.entered[row][column][i]].isLong;
        return 2 * shortCount > known;
    }

    // On fine meshes, only the outlines of their shapes count. Leaves out all other pixels, and answers
    // whether any is left.
    bool findOutlines(int row, int column, std::uint8_t (&pixels)[CellSize]) const
    {
        constexpr int Several = -1, Samples = Groups / CellSize;
        int shapes[CellSize][CellSize];
        const std::int32_t* faces = memory_.seen.samples.data() + firstGroupOf(row, column) * 8;
        for (int y = 0; y < CellSize; ++y) {
            for (int x = 0; x < CellSize; ++x, faces += Samples) {
                shapes[y][x] = shapeOf(memory_.seen, faces[0]);
                for (int i = 1; i < Samples; ++i)
                    if (shapeOf(memory_.seen, faces[i]) != shapes[y][x])
                        shapes[y][x] = Several;
            }
        }
        unsigned outlines[CellSize] = {}, any = 0;
        for (int y = 0; y < CellSize; ++y) {
            for (int x = 0; x < CellSize; ++x) {
                const bool differsRight = x + 1 < CellSize && shapes[y][x + 1] != shapes[y][x],
                           differsAbove = y + 1 < CellSize && shapes[y + 1][x] != shapes[y][x];
                if (shapes[y][x] == Several || differsRight || differsAbove)
                    outlines[y] |= (differsRight ? 3u : 1u) << x;
                if (differsAbove)
                    outlines[y + 1] |= 1u << x;
            }
            pixels[y] = static_cast<std::uint8_t>(pixels[y] & outlines[y]);
            any |= pixels[y];
        }
        return any;
    }

    struct Range8 {
        F8 lowest, highest;
    };
    static Range8 joined(const Range8& a, const Range8& b)
    {
        return {min(a.lowest, b.lowest), max(a.highest, b.highest)};
    }
    // Of eight pixels in a row, each with its right neighbour.
    static Range8 findRange(const float* colors)
    {
        const Columns four = toColumns(colors);
        const Range8 own{min(min(four.x, four.y), min(four.z, four.w)),
                         max(max(four.x, four.y), max(four.z, four.w))};
        const auto right = [](F8 v) { return __builtin_shufflevector(v, v, 1, 2, 3, 4, 5, 6, 7, 7); };
        return joined(own, {right(own.lowest), right(own.highest)});
    }

    // What nobody wanted may have been drawn all the same, and gets back the colours that it had.
    template <class Sum>
    void changeColors(int row, int column, float share, const Sum& sum)
    {
        for (int channel = 0; channel < 3; ++channel) {
            for (int group = 0; group < Groups; ++group) {
                const int place = (firstGroupOf(row, column) + group) * 8;
                float* const colors = memory_.colors[channel].data() + place;
                float* const sums = memory_.sums[channel].data() + place;
                const bool isWanted = pixels_.rows[row][column][group / 4] >> group % 4 * 2 & 3;
                if (isWanted || passes_ == 0)
                    store(sums, sum(load(colors), load(sums)) * share);
                store(colors, load(sums));
            }
        }
    }

    const Refinement& refinement_;
    ColorMemory& memory_;
    TilePixels pixels_;
    std::uint8_t leftOut_[CellsAcross];
    EdgeSmoother smoother_;
    bool isAnyLeft_ = false;
    int passes_ = 0;
};

} // namespace qorin::QORIN_LEVEL
