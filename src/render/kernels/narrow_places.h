// Places on a narrow face in a cell, at which it is asked whether it lies in a shadow: one in each row of
// pixels that it goes through, or in each column where these are more.
//
//     const NarrowPlaces places(run, narrow, placeCell(row, column));
//     const unsigned dark = ...                  // of places.lanes, by places.x and places.y
//     places.divide(narrow, dark, darkPart);
#pragma once

#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

struct NarrowPlaces {
    unsigned lanes = 0;
    F8 x, y;
    bool areColumns;

    NarrowPlaces(const FaceRun& run, const NarrowFace& narrow, CellPlace cell)
    {
        unsigned rows = 0, columns = 0;
        for (int row = 0; row < CellSize; ++row) {
            rows |= (narrow.pixels[row] ? 1u : 0u) << row;
            columns |= narrow.pixels[row];
        }
        areColumns = __builtin_popcount(columns) > __builtin_popcount(rows);
        lanes = areColumns ? columns : rows;
        F8 other{};
        for (unsigned left = lanes; left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            other[lane] =
                static_cast<float>(areColumns ? findRow(narrow, lane) : __builtin_ctz(narrow.pixels[lane]));
        }
        x = (areColumns ? LaneNumbers : other) + (cell.x + 0.5f);
        y = (areColumns ? other : LaneNumbers) + (cell.y + 0.5f);
        // Beside a face that is seen from its edge, its plane soon is far away.
        for (int i = 0; i < 4; ++i) {
            const float across = run.edgeX[i], upwards = run.edgeY[i],
                        size = across * across + upwards * upwards;
            if (!(size > 0))
                continue;
            const F8 outside = min(across * x + (upwards * y + run.edgeC[i]), F8{}) * (1 / size);
            x -= across * outside;
            y -= upwards * outside;
        }
    }

    // Some of the lanes are dark. What lies there goes to the other part.
    void divide(NarrowFace& narrow, unsigned dark, NarrowFace& darkPart) const
    {
        for (int row = 0; row < CellSize; ++row) {
            const unsigned here = areColumns ? dark : dark >> row & 1 ? 0xFF : 0;
            darkPart.pixels[row] = static_cast<std::uint8_t>(narrow.pixels[row] & here);
            narrow.pixels[row] = static_cast<std::uint8_t>(narrow.pixels[row] & ~here);
        }
    }

private:
    static int findRow(const NarrowFace& narrow, int column)
    {
        int row = 0;
        while (!(narrow.pixels[row] >> column & 1))
            ++row;
        return row;
    }
};

} // namespace qorin::QORIN_LEVEL
