// The faces that are seen in a mixed cell of a refined frame, and which part of each pixel each of them has.
//
//     CellFaces faces(frame, memory);
//     if (faces.choose(row, column)) {           // few enough
//         faces.findParts(areSharp);
//         ...                                    // faces.part(i, y)
//     }
//
// Four samples of each pixel are there already, and tell enough where colours hardly differ. Else the outlines
// of the faces are measured: that costs as little, and no number of samples is as exact. Where many outlines
// meet, or two faces run through each other, the pixels there get twelve more samples.
#pragma once

#include "render/kernels/pixel_areas.h"
#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

class CellFaces {
public:
    static constexpr int Most = TileMemory::MostBlendedFaces;

    CellFaces(const FrameData& frame, const TileMemory& memory) : frame_(frame), memory_(memory) {}

    bool choose(int row, int column)
    {
        // Samples that lie elsewhere in each pixel are left to those who look at them one by one.
        const int entries = memory_.cells.entries[row][column];
        if (entries >= TileCells::MostEntered || !frame_.samples.isRegular)
            return false;
        place_ = TileVisibility<SampleGrid::RefinedGroups>::placeOf(row, column);
        const float* faces = reinterpret_cast<const float*>(memory_.faces) +
                             (row * CellsAcross + column) * SampleGrid::RefinedGroups * 8;
        for (int y = 0; y < CellSize; ++y, faces += CellSize * Samples) {
            const Columns four = toColumns(faces);
            seen_[y][0] = (I8)four.x;
            seen_[y][1] = (I8)four.y;
            seen_[y][2] = (I8)four.z;
            seen_[y][3] = (I8)four.w;
        }
        count_ = 0;
        for (int i = 0; i <= entries; ++i)
            if (!addFace(memory_.cells.entered[row][column][i]))
                return false;
        return true;
    }

    int count() const { return count_; }
    std::int32_t number(int i) const { return numbers_[i]; }

    // `areSharp` says whether their colours differ so much that one sees the steps of four samples.
    bool findParts(bool areSharp)
    {
        if (areSharp)
            return measureOutlines();
        countSamples();
        return true;
    }

    // In a row of pixels. Those of all faces add up to 1.
    F8 part(int i, int y) const { return load(parts_[i][y]); }

    // Where it has any: a bit for each row.
    unsigned rows(int i) const { return rows_[i]; }

private:
    static constexpr int Samples = 4; // of a pixel

    // A bit for each pixel, row by row.
    using Pixels = std::uint64_t;
    static Pixels pixelsOf(int row, I8 lanes) { return Pixels{bits(lanes)} << (CellSize * row); }

    bool addFace(std::int32_t number)
    {
        if (count_ == Most)
            return false;
        Pixels seen = 0;
        for (int y = 0; y < CellSize; ++y) {
            const auto& [a, b, c, d] = seen_[y];
            counts_[count_][y] = (a == number) + (b == number) + (c == number) + (d == number);
            seen |= pixelsOf(y, counts_[count_][y]);
        }
        numbers_[count_] = number;
        seenIn_[count_] = seen;
        count_ += seen ? 1 : 0; // else hidden by what came later
        return true;
    }

    struct Outline {
        PixelAreas areas;
        F8 rows[CellSize];
        Pixels covered;    // as a whole
        Pixels missing;    // where its samples show much less of it
        unsigned hiddenBy; // a bit for each face that is seen where this one lies
    };

    // What lies in front takes its part of a pixel first, and what no edge goes through gets the rest. False
    // where outlines do not tell: at small triangles, and where two faces run through each other.
    bool measureOutlines()
    {
        for (int i = 0; i < count_; ++i)
            if (!takeOutline(i))
                return false;
        for (int i = 0; i < count_; ++i) {
            outlines_[i].hiddenBy = 0;
            for (int other = 0; other < count_; ++other)
                if (other != i && mayHide(other, i))
                    outlines_[i].hiddenBy |= 1u << other;
        }
        F8 rest[CellSize];
        for (F8& part : rest)
            part = all(1);
        for (unsigned left = (1u << count_) - 1; left;) {
            int next = 0;
            while (next < count_ && (!(left >> next & 1) || outlines_[next].hiddenBy & left))
                ++next;
            if (next == count_)
                return false;
            left &= ~(1u << next);
            if (left)
                takeParts(next, rest);
            else
                setParts(next, rest);
        }
        return true;
    }

    // What is seen where another face covers the whole pixel lies in front of that. Where it should cover a
    // part and is not seen, it may be any of the others.
    bool mayHide(int i, int other) const
    {
        return seenIn_[i] & outlines_[other].covered ||
               (seenIn_[i] & outlines_[other].missing && !(seenIn_[other] & outlines_[i].covered));
    }

    bool takeOutline(int i)
    {
        Outline& outline = outlines_[i];
        if (numbers_[i] == TileCells::Empty)
            outline.areas = {};
        else if (!outline.areas.take(memory_.runs.items[numbers_[i]], place_.x, place_.y))
            return false;
        outline.covered = outline.missing = 0;
        if (outline.areas.areWhole()) {
            outline.covered = ~outline.covered;
            return true;
        }
        for (int y = 0; y < CellSize; ++y) {
            outline.rows[y] = outline.areas.at(y);
            outline.covered |= pixelsOf(y, outline.rows[y] > 0.999f);
            outline.missing |= pixelsOf(y, outline.rows[y] - partSeen(i, y) > 0.3f);
        }
        return true;
    }

    void takeParts(int i, F8 (&rest)[CellSize])
    {
        const Outline& outline = outlines_[i];
        F8 parts[CellSize];
        for (int y = 0; y < CellSize; ++y)
            parts[y] = min(outline.rows[y], rest[y]);
        if (outline.hiddenBy) {
            F8 hiding[CellSize] = {};
            for (unsigned left = outline.hiddenBy; left; left &= left - 1)
                for (int y = 0; y < CellSize; ++y)
                    hiding[y] += part(__builtin_ctz(left), y);
            // The outlines do not say how much of the face lies behind the others, but the samples do.
            for (int y = 0; y < CellSize; ++y)
                parts[y] = min(max(outline.rows[y] - hiding[y], partSeen(i, y)), parts[y]);
        }
        for (int y = 0; y < CellSize; ++y)
            rest[y] -= parts[y];
        setParts(i, parts);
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
        return toFloats(counts_[i][y]) * (-1.0f / Samples);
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

    const FrameData& frame_;
    const TileMemory& memory_;
    TileVisibility<SampleGrid::RefinedGroups>::CellPlace place_;

    int count_ = 0;
    std::int32_t numbers_[Most];
    Pixels seenIn_[Most]; // by the first four samples
    unsigned rows_[Most];
    I8 seen_[CellSize][Samples];
    I8 counts_[Most][CellSize]; // of samples, below 0
    alignas(32) float parts_[Most][CellSize][CellSize];

    Outline outlines_[Most];

};

} // namespace qorin::QORIN_LEVEL
