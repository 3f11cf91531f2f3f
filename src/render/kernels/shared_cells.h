// Cells of a refined frame that few faces share, as most do through which an edge runs. A face is kept there
// as the set of samples that show it: so nobody has to look at 256 samples one by one.
//
//     SharedCells cells(view, samples, moreSamples, memory);
//     const SampleSets<1>::Side side = cells.sets().makeSide(a, b, c);
//     cells.sets().cut(side, placeCell(row, column), &samples);
//     if (cells.accept(row, column) && !cells.isFull(run, row, column))
//         cells.enter(run, number, row, column, samples);
//
// The narrow faces of a post often lie between all of these samples. Cells keep a list of them, since pixels
// get twelve more samples where the picture is sharp.
#pragma once

#include "render/kernels/sample_sets.h"

namespace qorin::QORIN_LEVEL {

class SharedCells {
public:
    SharedCells(const FrameView& view, const SampleGrid& samples, const SampleGrid* moreSamples,
                TileMemory& memory)
        : view_(view),
          memory_(memory),
          isRegular_(samples.isRegular),
          sets_(view, &samples),
          moreSets_(view, moreSamples)
    {
    }

    const SampleSets<1>& sets() const { return sets_; }

    // Whether the cell is, or may become, a shared one.
    bool accept(int row, int column) const
    {
        return isRegular_ && memory_.seen.cells.face[row][column] != TileCells::Mixed;
    }

    // Whether it has no room for the face. Then its samples are looked at one by one.
    bool isFull(const FaceRun& run, int row, int column) const
    {
        return memory_.seen.cells.face[row][column] == TileCells::Shared &&
               memory_.seen.cells.shareCount[row][column] >=
                   (run.isLong ? TileCells::MostShares : TileCells::MostWithShort);
    }

    // Makes a cell a shared one, with no other face than it has.
    void open(int row, int column) { setCount(row, column, findShares(row, column)); }

    // A face that covers these samples. Answers whether it is seen at any of them.
    bool enter(const FaceRun& run, std::int32_t number, int row, int column, I8 samples)
    {
        FaceShare* const shares = memory_.seen.shares[row][column];
        const int count = findShares(row, column);
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const I8 own = load(shares[i].samples), both = own & samples;
            if (isAny(both)) {
                I8 won = both;
                // Of the same shape, the others have come before it.
                sets_.cutHidden(run, shares[i], run.shape->order < shares[i].shape->order,
                                placeCell(row, column), &won);
                samples &= ~both | won;
                store(shares[i].samples, own & ~won);
                if (!isAny(own & ~won))
                    continue;
            }
            if (kept < i)
                shares[kept] = shares[i];
            ++kept;
        }
        if (!isAny(samples))
            return false;
        setShare(shares[kept], run, number, samples);
        setCount(row, column, kept + 1);
        return true;
    }

    // Eight samples, which are those of two pixels, as a part of a row of such a set.
    static std::int32_t toSet(unsigned samples, int pair)
    {
        const unsigned spread =
                           (samples & 1) | (samples & 2) << 7 | (samples & 4) << 14 | (samples & 8) << 21,
                       next = (samples & 16) >> 3 | (samples & 32) << 4 | (samples & 64) << 11 |
                              (samples & 128) << 18;
        return static_cast<std::int32_t>((spread | next) << 2 * pair);
    }

    // Gives some samples of one of the faces to another one in its place.
    void divide(int row, int column, int share, I8 samples, std::int32_t number)
    {
        FaceShare* const shares = memory_.seen.shares[row][column];
        const I8 left = load(shares[share].samples) & ~samples;
        std::uint8_t& count = memory_.seen.cells.shareCount[row][column];
        FaceShare& taken = isAny(left) ? shares[count++] : shares[share];
        taken = shares[share];
        store(shares[share].samples, left);
        store(taken.samples, samples);
        taken.face = number;
    }

    // The pixels in which a narrow face has any of the samples that come later. Only the given edges go
    // through the cell.
    I8 findMorePixels(const FaceRun& run, int row, int column, unsigned edges) const
    {
        I8 more[Refinement::Passes], pixels = allInts(-1);
        for (I8& set : more)
            set = pixels;
        for (; edges && isAny(pixels); edges &= edges - 1) {
            const int i = __builtin_ctz(edges);
            moreSets_.cut(moreSets_.makeSide(run.edgeX[i], run.edgeY[i], run.edgeC[i]),
                          placeCell(row, column), more);
            pixels = pixelsWithAny(more[0] | more[1] | more[2]);
        }
        return pixels;
    }

    // No key in a shared cell is lower.
    float findFarthest(int row, int column) const
    {
        const FaceShare* const shares = memory_.seen.shares[row][column];
        const int count = memory_.seen.cells.shareCount[row][column];
        I8 covered{};
        for (int i = 0; i < count; ++i)
            covered |= load(shares[i].samples);
        if (isAny(~covered))
            return view_.farthestKey;
        F8 farthest = all(1e30f);
        for (int i = 0; i < count; ++i)
            farthest = min(farthest, findLowest(shares[i], placeCell(row, column)));
        return smallest(farthest);
    }

private:
    // The lowest key in each row of pixels. Keys are linear, so it is at one end of the face's part.
    static F8 findLowest(const FaceShare& share, CellPlace place)
    {
        const I8 pixels = pixelsWithAny(load(share.samples));
        const bool growsRight = share.keyX > 0, growsUp = share.keyY > 0;
        // The exponent of a number tells its highest bit.
        const I8 column = ((I8)toFloats(growsRight ? pixels & -pixels : pixels) >> 23) - 127;
        const F8 x = toFloats(column) + (place.x + (growsRight ? 0.0f : 1.0f)),
                 y = LaneNumbers + (place.y + (growsUp ? 0.0f : 1.0f));
        return pixels != 0 ? share.keyX * x + (share.keyY * y + share.keyC) : all(1e30f);
    }

    // Answers how many there are. What the cell shows as a whole is its only one.
    int findShares(int row, int column) const
    {
        const TileCells& cells = memory_.seen.cells;
        const std::int32_t face = cells.face[row][column];
        if (face == TileCells::Shared)
            return cells.shareCount[row][column];
        if (face == TileCells::Empty)
            return 0;
        setShare(memory_.seen.shares[row][column][0], memory_.seen.runs[face], face, allInts(-1));
        return 1;
    }
    void setCount(int row, int column, int count)
    {
        memory_.seen.cells.face[row][column] = TileCells::Shared;
        memory_.seen.cells.shareCount[row][column] = static_cast<std::uint8_t>(count);
    }
    static void setShare(FaceShare& share, const FaceRun& run, std::int32_t number, I8 samples)
    {
        store(share.samples, samples);
        share.face = number;
        share.keyX = run.keyX;
        share.keyY = run.keyY;
        share.keyC = run.keyC;
        share.shape = run.shape;
    }

    const FrameView& view_;
    TileMemory& memory_;
    const bool isRegular_;
    const SampleSets<1> sets_;
    const SampleSets<Refinement::Passes> moreSets_;
};

} // namespace qorin::QORIN_LEVEL
