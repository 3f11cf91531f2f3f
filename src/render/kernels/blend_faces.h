// How PlainCells paints a cell of a refined frame in which a few plain faces are seen. Each of them is
// coloured once for a pixel and counts by its part of it.
//
//     FaceBlender blender(frame, memory);
//     if (blender.choose(row, column))           // few enough faces
//         blender.blend(areSharp, findColours, pixels);
//
// `findColours(i, first, last, colours)` fills rows of pixels with the colours of the face number(i), from
// the first row to before the last one.
#pragma once

#include "render/kernels/cell_faces.h"

namespace qorin::QORIN_LEVEL {

class FaceBlender : public CellFaces {
public:
    FaceBlender(const FrameData& frame, TileMemory& memory)
        : CellFaces(frame, memory),
          colours_(reinterpret_cast<Vector<F8> (*)[CellSize]>(memory.blendedColours))
    {
    }

    template <class FindColours>
    bool blend(bool areSharp, const FindColours& findColours, Vector<F8> (&pixels)[CellSize])
    {
        if (!findParts(areSharp))
            return false;
        for (int i = 0; i < count(); ++i) {
            if (!rows(i))
                continue;
            const int first = __builtin_ctz(rows(i)), last = 32 - __builtin_clz(rows(i));
            Vector<F8>(&colours)[CellSize] = colours_[i];
            findColours(i, first, last, colours);
            for (int y = first; y < last; ++y)
                colours[y] = {clamp(colours[y].x, 0, 1), clamp(colours[y].y, 0, 1),
                              clamp(colours[y].z, 0, 1)};
        }
        for (int y = 0; y < CellSize; ++y) {
            Vector<F8> sum = colours_[0][y] * part(0, y);
            for (int i = 1; i < count(); ++i)
                sum = sum + colours_[i][y] * part(i, y);
            pixels[y] = sum;
        }
        return true;
    }

private:
    Vector<F8> (*const colours_)[CellSize];
};

} // namespace qorin::QORIN_LEVEL
