// The faces that share a cell of a refined frame, and which part of each pixel each of them has.
//
//     CellFaces faces(memory);
//     if (faces.choose(row, column) &&           // it is shared by few
//         faces.findParts(areSharp))             // and simple enough
//         ...                                    // faces.part(i, y)
//
// Where colours hardly differ, the four samples of each pixel tell enough. Else the outlines of the faces are
// measured: that costs less than more samples would, and is more exact. The samples only say which faces
// there are and which of them lie in front.
#pragma once

#include "render/kernels/pixel_areas.h"
#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

class CellFaces {
public:
    static constexpr int Most = TileCells::MostShares + 1; // with the background

    explicit CellFaces(const TileMemory& memory) : memory_(memory) {}

    bool choose(int row, int column)
    {
        const FaceShare* const shares = memory_.shares[row][column];
        const int count = memory_.cells.shareCount[row][column];
        place_ = placeCell(row, column);
        I8 covered{};
        for (int i = 0; i < count; ++i)
            covered |= load(shares[i].samples);
        count_ = 0;
        if (isAny(~covered))
            add(TileCells::Empty, ~covered);
        for (int i = 0; i < count; ++i)
            add(shares[i].face, load(shares[i].samples));
        return count > 0;
    }

    int count() const { return count_; }
    std::int32_t number(int i) const { return numbers_[i]; }

    // `areSharp` says whether their colours differ so much that one sees the steps of four samples. False
    // where outlines do not tell, since two faces run through each other.
    bool findParts(bool areSharp)
    {
        if (areSharp && count_ > 1)
            return measureOutlines();
        countSamples();
        return true;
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
        return bits(largest < Whole);
    }

private:
    static constexpr int Samples = 4;      // of a pixel
    static constexpr float Whole = 0.999f; // but for rounding

    // A bit for each pixel, row by row.
    using Pixels = std::uint64_t;
    static Pixels pixelsOf(int row, I8 lanes) { return Pixels{bits(lanes)} << (CellSize * row); }

    void add(std::int32_t number, I8 samples)
    {
        numbers_[count_] = number;
        samples_[count_] = samples;
        using Bytes = std::uint8_t __attribute__((vector_size(8)));
        const Bytes rows = __builtin_convertvector(pixelsWithAny(samples), Bytes);
        std::memcpy(&seenIn_[count_], &rows, sizeof rows);
        ++count_;
    }

    // Of a face that does not cover the whole cell.
    struct Outline {
        int face;
        F8 areas[CellSize];
        Pixels covered;    // as a whole
        Pixels missing;    // where its samples show much less of it
        unsigned hiddenBy; // a bit for each outline that may lie in front of it
    };

    // What lies in front takes its part of a pixel first, and what covers the whole cell gets the rest.
    bool measureOutlines()
    {
        int whole = -1;
        outlineCount_ = 0;
        for (int i = 0; i < count_; ++i) {
            if (takeOutline(i))
                continue;
            if (whole >= 0)
                return false;
            whole = i;
        }
        if (outlineCount_ > 1)
            findHidden();
        F8 rest[CellSize];
        for (F8& part : rest)
            part = all(1);
        for (unsigned left = (1u << outlineCount_) - 1; left;) {
            const int front = findFront(left);
            if (front < 0 || (whole >= 0 && seenIn_[whole] & outlines_[front].covered))
                return false;
            left &= ~(1u << front);
            if (left || whole >= 0)
                takeParts(outlines_[front], rest);
            else
                setParts(outlines_[front].face, rest);
        }
        if (whole >= 0)
            setParts(whole, rest);
        return true;
    }

    // Of some outlines, one that none of the others hides; or -1.
    int findFront(unsigned outlines) const
    {
        for (unsigned left = outlines; left; left &= left - 1)
            if (const int i = __builtin_ctz(left); !(outlines_[i].hiddenBy & outlines))
                return i;
        return -1;
    }

    // False when the face covers the whole cell.
    bool takeOutline(int i)
    {
        PixelAreas areas;
        if (numbers_[i] == TileCells::Empty ||
            !areas.take(memory_.runs.items[numbers_[i]], place_.x, place_.y))
            return false;
        Outline& outline = outlines_[outlineCount_++];
        outline.face = i;
        outline.covered = 0;
        outline.hiddenBy = 0;
        areas.find(outline.areas);
        for (int y = 0; y < CellSize; ++y)
            outline.covered |= pixelsOf(y, outline.areas[y] > Whole);
        return true;
    }

    void findHidden()
    {
        constexpr float Much = 0.3f; // what has no sample in a pixel never covers as much of it
        for (int i = 0; i < outlineCount_; ++i) {
            Outline& outline = outlines_[i];
            outline.missing = 0;
            for (int y = 0; y < CellSize; ++y)
                outline.missing |= pixelsOf(y, outline.areas[y] - partSeen(outline.face, y) > Much);
        }
        for (int i = 0; i < outlineCount_; ++i)
            for (int other = 0; other < outlineCount_; ++other)
                if (other != i && mayHide(outlines_[other], outlines_[i]))
                    outlines_[i].hiddenBy |= 1u << other;
    }

    // What is seen where another face covers the whole pixel lies in front of that. Where it should cover a
    // part and is not seen, it may be any of the others.
    bool mayHide(const Outline& outline, const Outline& other) const
    {
        const Pixels seen = seenIn_[outline.face];
        return seen & other.covered || (seen & other.missing && !(seenIn_[other.face] & outline.covered));
    }

    void takeParts(const Outline& outline, F8 (&rest)[CellSize])
    {
        F8 parts[CellSize];
        // Rounding may leave an area just below zero. Nobody colours such pixels.
        for (int y = 0; y < CellSize; ++y)
            parts[y] = min(max(outline.areas[y], all(0)), rest[y]);
        if (outline.hiddenBy) {
            F8 hiding[CellSize] = {};
            for (unsigned left = outline.hiddenBy; left; left &= left - 1)
                for (int y = 0; y < CellSize; ++y)
                    hiding[y] += part(outlines_[__builtin_ctz(left)].face, y);
            // The outlines do not say how much of the face lies behind the others, but the samples do.
            for (int y = 0; y < CellSize; ++y)
                parts[y] = min(max(outline.areas[y] - hiding[y], partSeen(outline.face, y)), parts[y]);
        }
        for (int y = 0; y < CellSize; ++y)
            rest[y] -= parts[y];
        setParts(outline.face, parts);
    }

    void setParts(int i, const F8 (&parts)[CellSize])
    {
        rows_[i] = 0;
        for (int y = 0; y < CellSize; ++y) {
            store(parts_[i][y], parts[y]);
            rows_[i] |= (bits(parts[y] > 0.0f) ? 1u : 0u) << y;
        }
    }

    F8 partSeen(int i, int y) const
    {
        using Bytes = std::int8_t __attribute__((vector_size(32)));
        constexpr std::int32_t EachByte = 0x01010101;
        constexpr I8 OfColumns = (I8{} + EachByte) << I8{0, 1, 2, 3, 4, 5, 6, 7};
        const I8 shown = (I8)((Bytes)(samples_[i][y] & OfColumns) == (Bytes)OfColumns) & EachByte;
        const I8 pairs = shown + (shown >> 16), count = (pairs + (pairs >> 8)) & 0xFF;
        return toFloats(count) * (1.0f / Samples);
    }

    void countSamples()
    {
        for (int i = 0; i < count_; ++i) {
            F8 counts[CellSize];
            for (int y = 0; y < CellSize; ++y)
                counts[y] = partSeen(i, y);
            setParts(i, counts);
        }
    }

    const TileMemory& memory_;
    CellPlace place_;

    int count_ = 0;
    std::int32_t numbers_[Most];
    Pixels seenIn_[Most]; // by the first four samples
    unsigned rows_[Most];
    I8 samples_[Most]; // in the form of FaceShare
    alignas(32) float parts_[Most][CellSize][CellSize];

    int outlineCount_ = 0;
    Outline outlines_[Most];
};

} // namespace qorin::QORIN_LEVEL
