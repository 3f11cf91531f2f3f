// Samples of a cell as a set: for each row of pixels a byte for each of a pixel's four samples, and there a
// bit for each pixel. A line cuts such a set with a few instructions, however many samples there are; so do
// edges of faces, and so do two planes that run through each other. Where pixels have more samples there are
// several sets, which are cut together.
//
//     SampleSets<1> sets(view, &samples);
//     const SampleSets<1>::Side side = sets.makeSide(a, b, c);
//     sets.cut(side, placeCell(row, column), &covered);
#pragma once

#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

QORIN_INLINE bool isAny(I8 samples) { return bits(samples != 0); }

// For each row, the pixels in which any sample is set.
QORIN_INLINE I8 pixelsWithAny(I8 samples)
{
    return (samples | samples >> 8 | samples >> 16 | samples >> 24) & 0xFF;
}

template <int Count>
class SampleSets {
public:
    static constexpr int PixelSamples = 4, Samples = Count * PixelSamples;

    // What lies on one side of a line.
    struct Side {
        float slope;           // from one row of pixels to the next
        float starts[Samples]; // where the line would meet the row in the middle of the tile, for each sample
        bool isLeft;
    };

    // One grid for each set. All pixels have their samples at the same places. Null where nobody will cut
    // any.
    SampleSets(const FrameView& view, const SampleGrid* grids) : view_(view)
    {
        if (!grids || grids->groups != SampleGrid::RefinedGroups)
            return;
        for (int i = 0; i < Samples; ++i) {
            sampleX_[i] = grids[i / PixelSamples].x[0][i % PixelSamples];
            sampleY_[i] = grids[i / PixelSamples].y[0][i % PixelSamples];
        }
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

    // Leaves in the sets only what lies there.
    void cut(const Side& side, CellPlace place, I8* sets) const
    {
        const F8 upwards = LaneNumbers * side.slope + (side.slope * place.y - place.x);
        for (int set = 0; set < Count; ++set) {
            I8 counts{}; // of the pixels in a row whose sample lies to the left
            for (int i = 0; i < PixelSamples; ++i)
                counts |= truncate(clamp(upwards + side.starts[set * PixelSamples + i], 0, CellSize))
                          << CellSize * i;
            const I8 left = lowBits(counts);
            sets[set] &= side.isLeft ? left : ~left;
        }
    }

    // Leaves in the sets only what of a face lies before another one. Where both are equally near, that is
    // where it comes first: see comesFirst.
    template <class Face, class Other>
    void cutHidden(const Face& face, const Other& other, bool isFirst, CellPlace place, I8* sets) const
    {
        const float x = face.keyX - other.keyX, y = face.keyY - other.keyY, c = face.keyC - other.keyC,
                    middleX = place.x + HalfCell, middleY = place.y + HalfCell,
                    lead = x * middleX + (y * middleY + c), reach = (abs(x) + abs(y)) * CellReach,
                    key = face.keyX * middleX + (face.keyY * middleY + face.keyC),
                    tolerance = toleranceOf(view_, key);
        if (lead - reach > tolerance)
            return;
        if (!(lead + reach < -tolerance))
            return cut(makeSide(x, y, c + (isFirst ? tolerance : -tolerance)), place, sets);
        for (int set = 0; set < Count; ++set)
            sets[set] = I8{};
    }

private:
    const FrameView& view_;
    float sampleX_[Samples], sampleY_[Samples];
};

} // namespace qorin::QORIN_LEVEL
