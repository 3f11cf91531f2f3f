// Cells in which each sample has a key and a face of its own. They take any number of faces, and faces that
// are cut by the near plane. In moving frames that is where an edge runs through a cell; in refined ones only
// what finds no place in SharedCells comes here.
//
//     MixedCells<Groups> cells(view, samples, memory);
//     cells.open(row, column);                   // what it showed as a whole, its samples show now
//     cells.enter(run, number, part, edges);
#pragma once

#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

// The samples of a cell within a rectangle, of which a face is to get some.
struct CellPart {
    int row, column;
    TileRect pixels;
    float highest; // key of the face in the cell
};

// Of each row of pixels in a cell: where a face begins and ends, and what the row adds to its key.
struct FaceRows {
    alignas(32) float first[CellSize], last[CellSize], keys[CellSize];

    FaceRows(F8 from, F8 to, F8 added)
    {
        store(first, from);
        store(last, to);
        store(keys, added);
    }
};

template <int Groups>
class MixedCells {
public:
    MixedCells(const FrameView& view, const SampleGrid& samples, TileMemory& memory)
        : view_(view),
          samples_(samples),
          memory_(memory)
    {
    }

    // Who wants to know which faces share the cell may go on asking its shares, until one is entered.
    void open(int row, int column) { open<true>(row, column); }

    // The same once nothing can be entered any more. Only who lends samples to narrow faces asks for keys
    // then.
    void openAtEnd(int row, int column)
    {
        if (memory_.seen.cells.narrow[row][column])
            open<true>(row, column);
        else
            open<false>(row, column);
    }

    // For who colours samples one by one. The cell stays one that a face covers.
    void tellSamples(int row, int column)
    {
        const I8 face = allInts(memory_.seen.cells.face[row][column]);
        for (int group = 0; group < Groups; ++group)
            store(facesOf(row, column) + 8 * group, face);
    }

    // Narrow faces get a sample in each pixel where they may be seen, if another one there shows the same as
    // that. So they have colours, too, and whoever smooths the cell gives back what they take.
    void lendSamples(int row, int column)
    {
        for (std::int32_t i = memory_.seen.cells.narrow[row][column]; i;
             i = memory_.seen.narrowFaces[i].next) {
            const NarrowFace& narrow = memory_.seen.narrowFaces[i];
            for (int y = 0; y < CellSize; ++y)
                for (unsigned pixels = narrow.pixels[y]; pixels; pixels &= pixels - 1)
                    lendSample(row, column, y * CellSize + __builtin_ctz(pixels), narrow.face);
        }
    }

    // The samples of a face that its edges and what was there before leave to it. Only the given edges go
    // through the cell. Answers whether there are any.
    bool enter(const FaceRun& run, std::int32_t number, const CellPart& cell, unsigned edges)
    {
        FacePlanes planes;
        int count = 0;
        for (; edges; edges &= edges - 1, ++count) {
            const int edge = __builtin_ctz(edges);
            planes.edgeX[count] = run.edgeX[edge];
            planes.edgeY[count] = run.edgeY[edge];
            planes.edgeC[count] = run.edgeC[edge];
        }
        const auto enter = [&] {
            switch (count) {
            case 0:
                return enterSamples<0>(run, number, cell, planes);
            case 1:
                return enterSamples<1>(run, number, cell, planes);
            case 2:
                return enterSamples<2>(run, number, cell, planes);
            case 3:
                return enterSamples<3>(run, number, cell, planes);
            default:
                return enterSamples<4>(run, number, cell, planes);
            }
        };
        return countEntry(enter(), number, cell);
    }

    // The same where each pixel has one sample, in its middle.
    bool enter(const FaceRun& run, std::int32_t number, const CellPart& cell, const FaceRows& rows)
    {
        const F8 x = LaneNumbers + (placeCell(cell.row, cell.column).x + 0.5f), across = run.keyX * x;
        float* const keys = keysOf(cell.row, cell.column);
        std::int32_t* const faces = facesOf(cell.row, cell.column);
        I8 any{};
        for (int y = cell.pixels.bottom; y <= cell.pixels.top; ++y) {
            const I8 inside = (x >= rows.first[y]) & (x <= rows.last[y]);
            any |=
                enterGroup(number, across + rows.keys[y], cell.highest, inside, keys + 8 * y, faces + 8 * y);
        }
        return countEntry(bits(any), number, cell);
    }

    // Writes down what the samples of a shared cell show, which it goes on being.
    void writeShares(int row, int column)
    {
        for (int group = 0; group < Groups; ++group) {
            I8 seen = allInts(TileCells::Empty);
            visitShares(row, column, group,
                        [&](std::int32_t face, I8 isOwn) { seen = isOwn ? allInts(face) : seen; });
            store(facesOf(row, column) + 8 * group, seen);
        }
    }

    // These samples show the same face in other shadows.
    void darken(int row, int column, const I8 (&samples)[Groups], std::int32_t number)
    {
        std::int32_t* const faces = facesOf(row, column);
        for (int group = 0; group < Groups; ++group)
            store(faces + 8 * group, samples[group] ? allInts(number) : load(faces + 8 * group));
        countShaded(row, column, number);
    }
    // Some of eight do so with their faces.
    void darken(int row, int column, int group, I8 faces, unsigned lanes)
    {
        store(facesOf(row, column) + 8 * group, faces);
        while (lanes) {
            const std::int32_t number = faces[__builtin_ctz(lanes)];
            lanes &= ~bits(faces == number);
            countShaded(row, column, number);
        }
    }

    // No key in the cell is lower.
    float findFarthest(int row, int column) const
    {
        constexpr int Parts = 4; // at once, as each step waits for the one before
        const float* const keys = keysOf(row, column);
        F8 farthest[Parts];
        for (int part = 0; part < Parts; ++part)
            farthest[part] = load(keys + 8 * part);
        for (int group = Parts; group < Groups; ++group)
            farthest[group % Parts] = min(farthest[group % Parts], load(keys + 8 * group));
        return smallest(min(min(farthest[0], farthest[1]), min(farthest[2], farthest[3])));
    }

    // What is seen at eight samples of any cell that is not shared, and how near. Transparent faces do not
    // count.
    F8 keysAt(int row, int column, int group) const
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        if (face == TileCells::Mixed)
            return load(keysOf(row, column) + 8 * group);
        if (face == TileCells::Empty)
            return all(view_.farthestKey);
        const CellPlace place = placeCell(row, column);
        return keyAt(memory_.seen.runs[face], load(samples_.x[group]) + place.x,
                     load(samples_.y[group]) + place.y);
    }
    static I8 facesAt(const SeenTile& seen, int row, int column, int group)
    {
        const std::int32_t face = seen.cells.face[row][column];
        const int place = ((row * CellsAcross + column) * Groups + group) * 8;
        return face == TileCells::Mixed ? load(seen.samples.data() + place) : allInts(face);
    }

    // Which of eight samples inside of a face see it before that.
    I8 findBefore(std::int32_t number, F8 key, I8 inside, int row, int column, int group) const
    {
        const F8 old = keysAt(row, column, group), tolerance = toleranceOf(view_, key);
        I8 isBefore = inside & (key - tolerance > old);
        if (const unsigned equal = bits(inside & ~isBefore & (key + tolerance >= old)))
            isBefore |= findFirst(number, facesAt(memory_.seen, row, column, group), equal);
        return isBefore;
    }

private:
    float* keysOf(int row, int column) const
    {
        return memory_.visibility.keys.data() + (row * CellsAcross + column) * Groups * 8;
    }
    std::int32_t* facesOf(int row, int column) const
    {
        return memory_.seen.samples.data() + (row * CellsAcross + column) * Groups * 8;
    }

    bool countEntry(bool isSeen, std::int32_t number, const CellPart& cell)
    {
        if (isSeen)
            countEntry(cell.row, cell.column, number);
        return isSeen;
    }
    void countEntry(int row, int column, std::int32_t number)
    {
        TileCells& cells = memory_.seen.cells;
        cells.shareCount[row][column] = TileCells::NoShares;
        std::uint8_t& entries = cells.entries[row][column];
        entries = static_cast<std::uint8_t>(entries + (entries < 255));
        if (entries < TileCells::MostEntered)
            cells.entered[row][column][entries] = number;
    }

    bool hasEntered(int row, int column, std::int32_t number) const
    {
        const TileCells& cells = memory_.seen.cells;
        for (int i = 0; i <= cells.entries[row][column] && i < TileCells::MostEntered; ++i)
            if (cells.entered[row][column][i] == number)
                return true;
        return false;
    }

    // What the cell says of its shares is still true without these shadows.
    void countShaded(int row, int column, std::int32_t number)
    {
        std::uint8_t& count = memory_.seen.cells.shareCount[row][column];
        const std::uint8_t shares = count;
        if (!hasEntered(row, column, number))
            countEntry(row, column, number);
        count = shares;
        memory_.seen.shadows.hasShadedSamples[row] =
            static_cast<std::uint8_t>(memory_.seen.shadows.hasShadedSamples[row] | 1u << column);
    }

    template <bool HasKeys>
    void open(int row, int column)
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        if (face == TileCells::Shared)
            spread<HasKeys>(row, column);
        else if (face != TileCells::Mixed)
            fill<HasKeys>(row, column);
    }

    template <bool HasKeys>
    void fill(int row, int column)
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        const FaceRun& run = memory_.seen.runs[face];
        const CellPlace place = placeCell(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            if constexpr (HasKeys)
                store(keys + 8 * group, face == TileCells::Empty ? all(view_.farthestKey) : keyAt(run, x, y));
            store(faces + 8 * group, allInts(face));
        }
        memory_.seen.cells.face[row][column] = TileCells::Mixed;
        memory_.seen.cells.shareCount[row][column] = TileCells::NoShares;
        memory_.seen.cells.entries[row][column] = 0;
        memory_.seen.cells.entered[row][column][0] = face;
    }

    // Tells which of eight samples each of the faces has that share a cell.
    template <class Visit>
    void visitShares(int row, int column, int group, const Visit& visit) const
    {
        constexpr int GroupsAcross = Groups / CellSize;
        // Of the two pixels in the first group of a row.
        constexpr I8 Bits{1, 1 << 8, 1 << 16, 1 << 24, 2, 2 << 8, 2 << 16, 2 << 24};
        const int count = memory_.seen.cells.shareCount[row][column];
        for (int i = 0; i < count; ++i) {
            const FaceShare& share = memory_.seen.shares[row][column][i];
            visit(share.face,
                  (allInts(share.samples[group / GroupsAcross]) & (Bits << group % GroupsAcross * 2)) != 0);
        }
    }

    template <bool HasKeys>
    void spread(int row, int column)
    {
        const CellPlace place = placeCell(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        TileCells& cells = memory_.seen.cells;
        const int count = cells.shareCount[row][column];
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            F8 key = all(view_.farthestKey);
            I8 seen = allInts(TileCells::Empty);
            visitShares(row, column, group, [&](std::int32_t face, I8 isOwn) {
                if constexpr (HasKeys)
                    key = isOwn ? keyAt(memory_.seen.runs[face], x, y) : key;
                seen = isOwn ? allInts(face) : seen;
            });
            if constexpr (HasKeys)
                store(keys + 8 * group, key);
            store(faces + 8 * group, seen);
        }
        cells.face[row][column] = TileCells::Mixed;
        cells.entries[row][column] = static_cast<std::uint8_t>(count);
        cells.entered[row][column][0] = TileCells::Empty;
        for (int i = 0; i < count; ++i)
            cells.entered[row][column][i + 1] = memory_.seen.shares[row][column][i].face;
    }

    void lendSample(int row, int column, int pixel, std::int32_t face)
    {
        constexpr int Samples = Groups / CellSize;
        const float nearestKey = memory_.seen.runs[face].highestKey;
        const float* const keys = keysOf(row, column) + Samples * pixel;
        std::int32_t* const faces = facesOf(row, column) + Samples * pixel;
        for (int i = 1; i < Samples; ++i) {
            if (faces[i] == faces[i - 1] && keys[i] < nearestKey) {
                faces[i] = face;
                return;
            }
        }
    }

    template <int EdgeCount>
    bool enterSamples(const FaceRun& run, std::int32_t number, const CellPart& cell, const FacePlanes& edges)
    {
        return samples_.isRegular ? enterSamples<EdgeCount, true>(run, number, cell, edges)
                                  : enterSamples<EdgeCount, false>(run, number, cell, edges);
    }

    template <int EdgeCount, bool IsRegular>
    bool enterSamples(const FaceRun& run, std::int32_t number, const CellPart& cell, const FacePlanes& edges)
    {
        constexpr int GroupsAcross = Groups / CellSize, GroupWidth = CellSize / GroupsAcross,
                      Key = EdgeCount; // the planes are those of the edges and this one
        const CellPlace place = placeCell(cell.row, cell.column);
        const int left = cell.pixels.left / GroupWidth, right = cell.pixels.right / GroupWidth;
        F8 across[EdgeCount + 1][GroupsAcross], upwards[EdgeCount + 1];
        const auto findAcross = [&](int column, int group) {
            const F8 x = load(samples_.x[group]) + place.x;
            for (int i = 0; i < EdgeCount; ++i)
                across[i][column] = edges.edgeX[i] * x;
            across[Key][column] = run.keyX * x;
        };
        const auto findUpwards = [&](int group) {
            const F8 y = load(samples_.y[group]) + place.y;
            for (int i = 0; i < EdgeCount; ++i)
                upwards[i] = edges.edgeY[i] * y + edges.edgeC[i];
            upwards[Key] = run.keyY * y + run.keyC;
        };
        if (IsRegular)
            for (int column = left; column <= right; ++column)
                findAcross(column, column);

        I8 any{};
        for (int y = cell.pixels.bottom; y <= cell.pixels.top; ++y) {
            const int first = y * GroupsAcross;
            float* const keys = keysOf(cell.row, cell.column) + 8 * first;
            std::int32_t* const faces = facesOf(cell.row, cell.column) + 8 * first;
            if (IsRegular)
                findUpwards(first);
            for (int column = left; column <= right; ++column) {
                if (!IsRegular) {
                    findAcross(column, first + column);
                    findUpwards(first + column);
                }
                I8 inside = allInts(-1);
                for (int i = 0; i < EdgeCount; ++i)
                    inside &= across[i][column] + upwards[i] >= 0.0f;
                any |= enterGroup(number, across[Key][column] + upwards[Key], cell.highest, inside,
                                  keys + 8 * column, faces + 8 * column);
            }
        }
        return bits(any);
    }

    // Answers which of eight samples inside of a face now show it. Its key is nowhere higher than `highest`.
    __attribute__((always_inline)) I8 enterGroup(std::int32_t number, F8 key, float highest, I8 inside,
                                                 float* keys, std::int32_t* faces) const
    {
        const float tolerance = toleranceOf(view_, highest);
        const F8 old = load(keys);
        inside &= key + tolerance >= old;
        if (!(highest < view_.nearestKey))
            inside &= key < view_.nearestKey;
        I8 wins = inside & (key - tolerance > old);
        if (const unsigned equal = bits(inside & ~wins))
            wins |= findFirst(number, load(faces), equal);
        store(keys, wins ? key : old);
        store(faces, wins ? allInts(number) : load(faces));
        return wins;
    }

    // In which of these lanes, where both are equally near, a face is seen and not the other one.
    I8 findFirst(std::int32_t number, I8 faces, unsigned lanes) const
    {
        I8 first{};
        for (; lanes; lanes &= lanes - 1) {
            const int lane = __builtin_ctz(lanes);
            if (faces[lane] != TileCells::Empty && comesFirst(memory_.seen, number, faces[lane]))
                first[lane] = -1;
        }
        return first;
    }

    const FrameView& view_;
    const SampleGrid& samples_;
    TileMemory& memory_;
};

} // namespace qorin::QORIN_LEVEL
