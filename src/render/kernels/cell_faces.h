// The faces that share a cell of a refined frame, and which part of each pixel each of them has.
//
//     CellFaces faces(frame, memory.seen);
//     if (faces.choose(row, column)) {           // it is shared by few
//         faces.findParts(areSharp);
//         ...                                    // faces.part(i, y)
//     }
//
// Where colours hardly differ, the four samples of each pixel tell enough. Else there are twelve more, whose
// faces nobody has to look for among all that touch the cell.
#pragma once

#include "render/kernels/shadow_outlines.h"

namespace qorin::QORIN_LEVEL {

// How many of a pixel's sixteen samples may show the background, by how many of the first four do. No edge
// leaves more of a pixel open. Where it seems so, a face is missing that lies between the first ones, as do
// the narrow faces at the outline of round things.
QORIN_INLINE I8 mostOpen(I8 firstOpen) { return firstOpen * 4 + 3 + ((firstOpen == 2) & 2); }

class CellFaces {
public:
    // With the background, and with narrow ones, of which baskets have many.
    static constexpr int Most = 64;

    CellFaces(const FrameData& frame, const SeenTile& seen)
        : seen_(seen),
          sets_(frame.view, frame.refinement.samples)
    {
    }

    // False when there are too many. Narrow faces may be wanted as they were before there were shadows on
    // them.
    bool choose(int row, int column, bool forgetsShadows = false)
    {
        const FaceShare* const shares = seen_.shares[row][column];
        const int count = seen_.cells.shareCount[row][column];
        if (count == TileCells::NoShares)
            return false;
        place_ = placeCell(row, column);
        I8 covered{};
        for (int i = 0; i < count; ++i)
            covered |= load(shares[i].samples);
        count_ = 0;
        isAnyShaded_ = false;
        if (isAny(~covered))
            add(TileCells::Empty, ~covered);
        for (int i = 0; i < count; ++i)
            add(shares[i].face, load(shares[i].samples));
        std::int32_t narrow = seen_.cells.narrow[row][column];
        firstNarrow_ = count_;
        for (; narrow && count_ < Most; narrow = seen_.narrowFaces[narrow].next) {
            narrow_[count_] = narrow;
            const std::int32_t face = seen_.narrowFaces[narrow].face;
            add(forgetsShadows ? withoutShadows(seen_, face) : face, I8{});
        }
        return !narrow;
    }

    int count() const { return count_; }
    std::int32_t number(int i) const { return numbers_[i]; }

    // `areSharp` says whether their colours differ so much that one sees the steps of four samples.
    void findParts(bool areSharp)
    {
        areMissing_ = false;
        if (areSharp && count_ > 1) {
            findMoreSamples();
            countSamples<1 + Refinement::Passes>();
        } else {
            countSamples<1>();
        }
    }

    // In a row of pixels. Those of all faces add up to 1.
    F8 part(int i, int y) const { return load(parts_[i][y]); }

    // Where it has any: a bit for each row.
    unsigned rows(int i) const { return rows_[i]; }

    // The pixels of a row that no face has alone, a bit for each.
    unsigned findShared(int y) const
    {
        F8 largest{};
        for (int i = 0; i < count_; ++i)
            largest = max(largest, part(i, y));
        return bits(largest < 1.0f);
    }

private:
    void add(std::int32_t number, I8 samples)
    {
        numbers_[count_] = number;
        owners_[count_] = seen_.shadows.areKnown ? withoutShadows(seen_, number) : number;
        isAnyShaded_ |= owners_[count_] != number;
        samples_[count_++][0] = samples;
    }

    // Between short faces lie others that have none of the first samples, and nobody knows them here. So that
    // no hole shows in their place, each of these is only looked for next to where it was seen.
    void findMoreSamples()
    {
        constexpr int Passes = Refinement::Passes;
        I8 covered[Passes] = {};
        bool areAllLong = true;
        const int first = numbers_[0] == TileCells::Empty;
        for (int i = first; i < count_; ++i) {
            const FaceRun& run = seen_.runs[numbers_[i]];
            I8* const own = samples_[i] + 1;
            findWithin(run, run.isLong ? allInts(-1) : findAround(samples_[i][0]), own);
            if (isAnyShaded_)
                leaveToShadows(i, own);
            areAllLong &= run.isLong;
            if (haveAny(own, covered))
                for (int other = first; other < i; ++other)
                    share(i, other);
            for (int pass = 0; pass < Passes; ++pass)
                covered[pass] |= own[pass];
        }
        const I8 open = first ? findAround(samples_[0][0]) : I8{};
        for (int pass = 0; pass < Passes; ++pass) {
            if (first)
                samples_[0][1 + pass] = ~covered[pass] & open;
            areMissing_ |= isAny(~(covered[pass] | open));
        }
        if (isAny(open) && !areAllLong)
            closeGaps();
    }

    // Where some of a face lies in a shadow, both parts have the same edges, and share what is between them:
    // as the outlines of the shadow say, or as the first samples of a pixel do.
    void leaveToShadows(int number, I8* own) const
    {
        const std::int32_t face = owners_[number];
        unsigned divided = 0; // by these suns
        for (int i = 0; i < count_; ++i)
            if (owners_[i] == face)
                divided |= shadowsOn(number) ^ shadowsOn(i);
        if (!(divided & (divided - 1)))
            return leavePart(number, face, divided, own);
        // None of the parts that are known may lie in the shadow of this sun and not of that one. They share
        // that, too, or one would see there what is behind the face.
        I8 mine[Refinement::Passes], rest[Refinement::Passes];
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            mine[pass] = rest[pass] = own[pass];
        leavePart(number, face, divided, mine);
        leaveAsFound(face, shadowsOn(number), divided, rest);
        for (int i = 0; i < count_; ++i) {
            if (i == number || owners_[i] != face)
                continue;
            I8 theirs[Refinement::Passes];
            for (I8& set : theirs)
                set = allInts(-1);
            leavePart(i, face, divided, theirs);
            for (int pass = 0; pass < Refinement::Passes; ++pass)
                rest[pass] &= ~theirs[pass];
        }
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            own[pass] = mine[pass] | rest[pass];
    }

    void leavePart(int number, std::int32_t face, unsigned divided, I8* own) const
    {
        const unsigned shadows = shadowsOn(number);
        unsigned withoutOutlines = 0;
        for (; divided; divided &= divided - 1) {
            const unsigned sun = divided & -divided;
            I8 dark[Refinement::Passes];
            if (!findDarkSamples(seen_, face, static_cast<std::uint8_t>(sun), sets_, place_, dark)) {
                withoutOutlines |= sun;
                continue;
            }
            for (int pass = 0; pass < Refinement::Passes; ++pass)
                own[pass] &= shadows & sun ? dark[pass] : ~dark[pass];
        }
        if (withoutOutlines)
            leaveAsFound(face, shadows & withoutOutlines, withoutOutlines, own);
    }
    unsigned shadowsOn(int number) const { return seen_.runs[numbers_[number]].shadows; }

    // To all parts of a face that lie in the same shadows of some suns: what lies nearest to a pixel's first
    // samples that show one of them, or to those beside it. Where two parts have the same right to it, each
    // gets a half.
    void leaveAsFound(std::int32_t face, unsigned shadows, unsigned suns, I8* own) const
    {
        constexpr std::int32_t Half = 0x00FF00FF;
        I8 mine{}, pixels{};
        for (int i = 0; i < count_; ++i) {
            if (owners_[i] != face || (shadowsOn(i) & suns) != shadows)
                continue;
            mine |= samples_[i][0];
            pixels |= findPixels(i);
        }
        const I8 hasMine = findAllOf(pixels), isBesideMine = findAround(pixels);
        for (int i = 0; i < count_; ++i) {
            if (owners_[i] != face)
                continue;
            const unsigned otherShadows = shadowsOn(i) & suns;
            if (otherShadows == shadows)
                continue;
            const I8 others = samples_[i][0], otherPixels = findPixels(i), hasOthers = findAllOf(otherPixels),
                     isBesideOthers = findAround(otherPixels),
                     isMine = (hasMine & ~hasOthers) | (isBesideMine & ~isBesideOthers),
                     isTheirs = (hasOthers & ~hasMine) | (isBesideOthers & ~isBesideMine),
                     half = allInts(shadows < otherShadows ? Half : ~Half);
            for (int pass = 0; pass < Refinement::Passes; ++pass)
                own[pass] &= mine | (~others & (isMine | (half & ~isTheirs)));
        }
    }
    // Where it is seen. Narrow faces have none of the first samples.
    I8 findPixels(int number) const
    {
        if (number < firstNarrow_)
            return pixelsWithAny(samples_[number][0]);
        I8 pixels;
        for (int y = 0; y < CellSize; ++y)
            pixels[y] = seen_.narrowFaces[narrow_[number]].pixels[y];
        return pixels;
    }
    // Of each pixel that has any.
    static I8 findAllOf(I8 samples)
    {
        const I8 pixels = pixelsWithAny(samples), pairs = pixels | pixels << 8;
        return pairs | pairs << 16;
    }

    void closeGaps()
    {
        I8* const background = samples_[0];
        for (int y = 0; y < CellSize; ++y) {
            const I8 open = countInRow<1 + Refinement::Passes>(background, y);
            const unsigned closed = bits(open > mostOpen(countInRow<1>(background, y)));
            areMissing_ |= closed != 0;
            for (int pass = 1; closed && pass <= Refinement::Passes; ++pass)
                background[pass][y] &= static_cast<std::int32_t>(~(closed * 0x01010101u));
        }
    }

    static bool haveAny(const I8* samples, const I8* others)
    {
        I8 any{};
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            any |= samples[pass] & others[pass];
        return isAny(any);
    }

    // What two faces cover goes to the nearer one.
    void share(int number, int other)
    {
        I8 *const own = samples_[number] + 1, *const others = samples_[other] + 1;
        if (!haveAny(own, others))
            return;
        I8 won[Refinement::Passes];
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            won[pass] = own[pass] & others[pass];
        sets_.cutHidden(seen_.runs[numbers_[number]], seen_.runs[numbers_[other]],
                        comesFirst(seen_, owners_[number], owners_[other]), place_, won);
        for (int pass = 0; pass < Refinement::Passes; ++pass) {
            own[pass] &= ~others[pass] | won[pass];
            others[pass] &= ~won[pass];
        }
    }

    // All samples of the pixels that have any, and of those beside them.
    static I8 findAround(I8 samples)
    {
        const I8 own = pixelsWithAny(samples), row = (own | own << 1 | own >> 1) & 0xFF, none{};
        const I8 above = __builtin_shufflevector(row, none, 1, 2, 3, 4, 5, 6, 7, 8),
                 below = __builtin_shufflevector(none, row, 7, 8, 9, 10, 11, 12, 13, 14);
        const I8 pixels = row | above | below, pairs = pixels | pixels << 8;
        return pairs | pairs << 16;
    }

    void findWithin(const FaceRun& run, I8 limits, I8* samples) const
    {
        const float middleX = place_.x + HalfCell, middleY = place_.y + HalfCell;
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            samples[pass] = limits;
        for (int i = 0; i < 4; ++i) {
            const float x = run.edgeX[i], y = run.edgeY[i], c = run.edgeC[i];
            if (x * middleX + (y * middleY + c) < (abs(x) + abs(y)) * CellReach)
                sets_.cut(sets_.makeSide(x, y, c), place_, samples);
        }
    }

    // Of a row of pixels: -1 for each sample that is set, a lane for each pixel.
    using Bytes = std::int8_t __attribute__((vector_size(32)));
    static Bytes findInRow(std::int32_t samples)
    {
        constexpr std::int32_t EachByte = 0x01010101;
        constexpr I8 OfColumns = (I8{} + EachByte) << I8{0, 1, 2, 3, 4, 5, 6, 7};
        return (Bytes)(samples & OfColumns) == (Bytes)OfColumns;
    }
    template <int Passes>
    static I8 countInRow(const I8* samples, int y)
    {
        Bytes found{};
        for (int pass = 0; pass < Passes; ++pass)
            found -= findInRow(samples[pass][y]);
        const I8 pairs = (I8)found + ((I8)found >> 16);
        return (pairs + (pairs >> 8)) & 0xFF;
    }

    template <int Passes>
    void countSamples()
    {
        constexpr int Samples = Passes * SampleSets<1>::Samples;
        I8 missing[CellSize];
        for (I8& count : missing)
            count = allInts(Samples);
        const int counted = areMissing_ ? count_ : count_ - 1;
        for (int i = 0; i < counted; ++i) {
            const I8* const samples = samples_[i];
            rows_[i] = 0;
            for (int y = 0; y < CellSize; ++y) {
                const I8 count = countInRow<Passes>(samples, y);
                missing[y] -= count;
                setPart<Samples>(i, y, count);
            }
        }
        if (areMissing_)
            return shareOut<Samples>(missing);
        rows_[counted] = 0;
        for (int y = 0; y < CellSize; ++y)
            setPart<Samples>(counted, y, missing[y]);
    }

    template <int Samples>
    void setPart(int i, int y, I8 count)
    {
        store(parts_[i][y], toFloats(count) * (1.0f / Samples));
        rows_[i] |= (bits(count != 0) ? 1u : 0u) << y;
    }

    // What no face has, goes to those in the same pixel.
    template <int Samples>
    void shareOut(const I8 (&missing)[CellSize])
    {
        for (int y = 0; y < CellSize; ++y) {
            const F8 scale = static_cast<float>(Samples) / toFloats(Samples - missing[y]);
            for (int i = 0; i < count_; ++i)
                store(parts_[i][y], part(i, y) * scale);
        }
    }

    const SeenTile& seen_;
    const SampleSets<Refinement::Passes> sets_;
    CellPlace place_;

    int count_ = 0, firstNarrow_ = 0;
    bool areMissing_ = false; // samples that show none of the faces
    bool isAnyShaded_ = false;
    std::int32_t numbers_[Most], narrow_[Most], owners_[Most]; // the latter without shadows
    unsigned rows_[Most];
    I8 samples_[Most][1 + Refinement::Passes];
    alignas(32) float parts_[Most][CellSize][CellSize];
};

} // namespace qorin::QORIN_LEVEL
