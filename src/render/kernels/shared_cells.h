// Cells of a refined frame that few faces share, as most do through which an edge runs. A face is kept there
// as the set of samples that show it, in the form of FaceShare: so nobody has to look at 256 samples one by
// one. Edges cut such a set along a line, and so does another face, where both are equally near.
//
//     SharedCells cells(view, samples, memory);
//     const SharedCells::Side side = cells.makeSide(a, b, c);
//     if (cells.accept(row, column))
//         cells.enter(run, number, row, column, cells.find(side, placeCell(row, column)));
#pragma once

#include "render/kernels/vectors.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

// From the middle of a tile to its sides.
constexpr float HalfTile = TileSize / 2;

// The lower left corner of a cell, seen from the middle of its tile.
struct CellPlace {
    float x, y;
};
QORIN_INLINE CellPlace placeCell(int row, int column)
{
    return {static_cast<float>(column * CellSize) - HalfTile, static_cast<float>(row * CellSize) - HalfTile};
}

QORIN_INLINE bool isAny(I8 samples) { return bits(samples != 0); }

// For each row, the pixels in which any sample is set.
QORIN_INLINE I8 pixelsWithAny(I8 samples)
{
    return (samples | samples >> 8 | samples >> 16 | samples >> 24) & 0xFF;
}

class SharedCells {
public:
    static constexpr int Samples = 4; // of a pixel

    // What lies on one side of a line.
    struct Side {
        float slope;           // from one row of pixels to the next
        float starts[Samples]; // where the line would meet the row in the middle of the tile, for each sample
        bool isLeft;
    };

    SharedCells(const FrameView& view, const SampleGrid& samples, TileMemory& memory)
        : view_(view),
          memory_(memory),
          isRegular_(samples.isRegular)
    {
        if (samples.groups != SampleGrid::RefinedGroups)
            return;
        for (int i = 0; i < Samples; ++i) {
            sampleX_[i] = samples.x[0][i];
            sampleY_[i] = samples.y[0][i];
        }
    }

    // Whether the cell has room for one more face. Else its samples are looked at one by one.
    bool accept(int row, int column) const
    {
        const std::int32_t face = memory_.cells.face[row][column];
        return isRegular_ && face != TileCells::Mixed &&
               (face != TileCells::Shared || memory_.cells.shareCount[row][column] < TileCells::MostShares);
    }

    // Where x * a + y * b + c >= 0.
    Side makeSide(float a, float b, float c) const
    {
        // A line along the rows is turned a little, by less than EdgeOverlap within a tile.
        const float size = max(max(abs(a), abs(b) * 1e-6f), 1e-30f), inverse = (a < 0 ? 1 : -1) / size;
        Side side;
        side.isLeft = a < 0;
        side.slope = b * inverse;
        for (int i = 0; i < Samples; ++i)
            side.starts[i] = side.slope * sampleY_[i] - sampleX_[i] + (c * inverse + 1);
        return side;
    }

    // The samples of a cell that lie there.
    I8 find(const Side& side, CellPlace place) const
    {
        const F8 upwards = LaneNumbers * side.slope + (side.slope * place.y - place.x);
        I8 counts{}; // of the pixels in a row whose sample lies to the left
        for (int i = 0; i < Samples; ++i)
            counts |= truncate(clamp(upwards + side.starts[i], 0, CellSize)) << CellSize * i;
        const I8 left = lowBits(counts);
        return side.isLeft ? left : ~left;
    }

    // A face that covers these samples. Answers whether it is seen at any of them.
    bool enter(const FaceRun& run, std::int32_t number, int row, int column, I8 samples)
    {
        TileCells& cells = memory_.cells;
        FaceShare* const shares = memory_.shares[row][column];
        const int count = openCell(row, column);
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const I8 own = load(shares[i].samples), both = own & samples;
            if (isAny(both)) {
                const I8 won = both & findNearer(run, shares[i], placeCell(row, column));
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
        cells.face[row][column] = TileCells::Shared;
        cells.shareCount[row][column] = static_cast<std::uint8_t>(kept + 1);
        return true;
    }

    // No key in a shared cell is lower.
    float findFarthest(int row, int column) const
    {
        F8 farthest = all(1e30f);
        I8 covered{};
        for (int i = 0; i < memory_.cells.shareCount[row][column]; ++i) {
            const FaceShare& share = memory_.shares[row][column][i];
            covered |= load(share.samples);
            farthest = min(farthest, findLowest(share, placeCell(row, column)));
        }
        return isAny(~covered) ? view_.farthestKey : smallest(farthest);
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

    // Answers how many faces the cell has.
    int openCell(int row, int column) const
    {
        const TileCells& cells = memory_.cells;
        const std::int32_t face = cells.face[row][column];
        if (face == TileCells::Shared)
            return cells.shareCount[row][column];
        if (face == TileCells::Empty)
            return 0;
        setShare(memory_.shares[row][column][0], memory_.runs.items[face], face, allInts(-1));
        return 1;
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

    // Where a face wins against one that has samples. The scene decides where both are equally near.
    I8 findNearer(const FaceRun& run, const FaceShare& share, CellPlace place) const
    {
        const float x = run.keyX - share.keyX, y = run.keyY - share.keyY, c = run.keyC - share.keyC,
                    middleX = place.x + HalfCell, middleY = place.y + HalfCell,
                    lead = x * middleX + (y * middleY + c), reach = (abs(x) + abs(y)) * CellReach,
                    key = run.keyX * middleX + (run.keyY * middleY + run.keyC),
                    tolerance = abs(key) * view_.keyTolerance + view_.keySlack;
        if (lead - reach > tolerance)
            return allInts(-1);
        if (lead + reach < -tolerance)
            return I8{};
        return find(makeSide(x, y, c + (run.shape->order < share.shape->order ? tolerance : -tolerance)),
                    place);
    }

    const FrameView& view_;
    TileMemory& memory_;
    const bool isRegular_;
    float sampleX_[Samples], sampleY_[Samples];
};

} // namespace qorin::QORIN_LEVEL
