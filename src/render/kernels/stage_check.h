// What all checks of a tile have in common: how they tell what does not hold, and what a sample shows,
// however its cell keeps that.
//
//     StageCheck check(tile, "seen");
//     check.lookAt(row, column);
//     check.demand(count > 0, "there are some");
#pragma once

#include "render/kernels/check_tile.h"

namespace qorin::QORIN_LEVEL {

class StageCheck {
public:
    StageCheck(const CheckedTile& tile, const char* stage)
        : tile_(tile),
          seen_(tile.memory.seen),
          stage_(stage),
          firstShaded_(seen_.shadows.ownShapeCount < seen_.shapeCount
                           ? static_cast<std::int32_t>(seen_.firstRuns[seen_.shadows.ownShapeCount])
                           : INT32_MAX)
    {
    }

    // What is demanded next is about this cell.
    void lookAt(int row, int column)
    {
        row_ = row;
        column_ = column;
    }

    void demand(bool holds, const char* rule) const
    {
        if (!holds)
            stop(rule);
    }

    bool isLeftOut(int row, int column) const { return tile_.leftOut[row] >> column & 1; }

    // Looks at each cell that is not left out.
    template <class Visit>
    void visitCells(const Visit& visit)
    {
        for (int row = 0; row < CellsAcross; ++row) {
            for (int column = 0; column < CellsAcross; ++column) {
                if (isLeftOut(row, column))
                    continue;
                lookAt(row, column);
                visit(row, column);
            }
        }
    }

    // The number of a face in the tile, which may be followed.
    bool isFace(std::int32_t number) const
    {
        return number > 0 && static_cast<std::uint32_t>(number) < seen_.runs.count;
    }
    bool isOpaque(std::int32_t number) const
    {
        return isFace(number) && !seen_.runs[number].shape->isTransparent;
    }

    // What eight samples of the cell show.
    I8 facesAt(int group) const
    {
        const std::int32_t face = seen_.cells.face[row_][column_];
        if (face == TileCells::Shared)
            return sharesAt(group);
        const int place = ((row_ * CellsAcross + column_) * tile_.samples.groups + group) * 8;
        return face == TileCells::Mixed ? load(seen_.samples.data() + place) : allInts(face);
    }
    // The same as its shares tell it.
    I8 sharesAt(int group) const
    {
        constexpr I8 Bits{1, 1 << 8, 1 << 16, 1 << 24, 2, 2 << 8, 2 << 16, 2 << 24}; // of two pixels
        I8 faces{};
        for (int i = 0; i < seen_.cells.shareCount[row_][column_]; ++i) {
            const FaceShare& share = seen_.shares[row_][column_][i];
            faces = (share.samples[group / 4] & (Bits << group % 4 * 2)) != 0 ? allInts(share.face) : faces;
        }
        return faces;
    }

    // The same faces as they came into the tile.
    I8 withoutShadows(I8 faces) const
    {
        for (unsigned shaded = bits(faces >= firstShaded_); shaded; shaded &= shaded - 1) {
            const int lane = __builtin_ctz(shaded);
            faces[lane] = QORIN_LEVEL::withoutShadows(seen_, faces[lane]);
        }
        return faces;
    }

    // Tells each face that eight samples show, and which of them do.
    template <class Visit>
    static void visitFaces(I8 faces, const Visit& visit)
    {
        for (unsigned left = 0xFF; left;) {
            const std::int32_t face = faces[__builtin_ctz(left)];
            const I8 own = faces == face;
            left &= ~bits(own);
            visit(face, own);
        }
    }

    std::uint32_t sumOfFaces() const
    {
        constexpr I8 Weights{0x2545F491, 0x1B873593, 0x5BD1E995, 0x27D4EB2F,
                             0x165667B1, 0x3C6EF363, 0x4CF5AD43, 0x6C8E9CF5};
        using Sums = std::uint32_t __attribute__((vector_size(32)));
        Sums sums{};
        for (int group = 0; group < tile_.samples.groups; ++group)
            sums = sums * 31 + (Sums)withoutShadows(facesAt(group)) * (Sums)Weights;
        std::uint32_t sum = 0;
        for (int lane = 0; lane < 8; ++lane)
            sum += sums[lane];
        return sum;
    }

private:
    [[noreturn]] void stop(const char* rule) const
    {
        const FrameView& view = tile_.frame.view;
        const float left = tile_.place.x - view.middleX + static_cast<float>(view.width) / 2 - HalfTile,
                    bottom = tile_.place.y + static_cast<float>(view.height) / 2 - HalfTile;
        stopAt({stage_, rule, static_cast<int>(left), static_cast<int>(bottom), row_, column_});
    }

    const CheckedTile& tile_;
    const SeenTile& seen_;
    const char* const stage_;
    const std::int32_t firstShaded_;
    int row_ = -1, column_ = -1;
};

// What holds of all cells, from the time when their faces are known. See check_cells.cpp.
void checkCells(const CheckedTile& tile, StageCheck& check);

} // namespace qorin::QORIN_LEVEL
