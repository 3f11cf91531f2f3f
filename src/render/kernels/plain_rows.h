// The colours of a plain face in rows of pixels. What changes evenly is found at the corners of a cell, or of
// the tile, and most faces change evenly.
//
//     PlainRows rows(frame, tile);
//     rows.findPixels(rows.see(run, face, row, column), 0, CellSize, pixels);
#pragma once

#include "render/kernels/pixels.h"
#include "render/kernels/plain_faces.h"

namespace qorin::QORIN_LEVEL {

// Places in a square that tell what lies between: its corners, and some more to see whether that is true.
constexpr F8 SquareX{0, 1, 0, 1, 0.5f, 0.5f, 0, 0.75f}, SquareY{0, 0, 1, 1, 0.5f, 0, 0.5f, 0.75f};

// How far the values there are from what the corners tell.
QORIN_INLINE F8 findBend(F8 values)
{
    const F8 low = values[0] + SquareX * (values[1] - values[0]),
             high = values[2] + SquareX * (values[3] - values[2]);
    return abs(values - (low + SquareY * (high - low)));
}

// What changes evenly across a cell. The corners are the middles of the outermost pixels of a square, and the
// cell's lower left pixel is any pixel of it.
struct EvenRows {
    F8 lowest, step;

    EvenRows() = default;
    template <class Corners>
    EvenRows(const Corners& corners, int size, int x, int y)
    {
        const float part = 1 / static_cast<float>(size - 1);
        const F8 across = (LaneNumbers + static_cast<float>(x)) * part,
                 low = corners[0] + across * (corners[1] - corners[0]),
                 high = corners[2] + across * (corners[3] - corners[2]);
        step = (high - low) * part;
        lowest = low + step * static_cast<float>(y);
    }
    F8 at(int row) const { return lowest + step * static_cast<float>(row); }
};

// The highlight on a face in a cell.
struct CellShine {
    bool isAny = false, isEven = true;
    EvenRows rows;
};

// One face in a cell, or all of one shape.
struct SeenFace {
    const FaceRun& run;
    const PlainFace& face;
    CellShine shine;
    float left, bottom;

    // The middles of a row of pixels.
    F8 x() const { return LaneNumbers + (left + 0.5f); }
    F8 y(int row) const { return all(bottom + 0.5f + static_cast<float>(row)); }
};

class PlainRows {
public:
    PlainRows(const FrameData& frame, const TilePlace& tile) : frame_(frame), tile_(tile) {}

    SeenFace see(const FaceRun& run, const PlainFace& face, int row, int column) const
    {
        const auto corner = placeCell(row, column);
        CellShine shine;
        if (face.shine.isEven) {
            shine = {
                face.shine.isAny, true, {face.shine.corners, TileSize, column * CellSize, row * CellSize}};
        } else if (face.mayShine) {
            const SquareShine cell = findShine(face, run, corner.x, corner.y, CellSize);
            shine = {cell.isAny, cell.isEven, {cell.corners, CellSize, 0, 0}};
        }
        return {run, face, shine, corner.x, corner.y};
    }

    // Of a face, from the first row of a cell to before the last one.
    void findPixels(const SeenFace& seen, int first, int last, I8 (&pixels)[CellSize]) const
    {
        if (!seen.face.hasPicture && !seen.shine.isAny) {
            for (int y = first; y < last; ++y)
                pixels[y] = allInts(static_cast<std::int32_t>(seen.face.pixel));
            return;
        }
        SampleQuads colors[CellSize];
        findColors(seen, first, last, colors);
        for (int y = first; y < last; ++y)
            pixels[y] = toPixels(frame_, colors[y]);
    }

    void findColors(const SeenFace& seen, int first, int last, SampleQuads (&colors)[CellSize]) const
    {
        const PlainFace& face = seen.face;
        findColors(seen, face.picture, first, last, colors);
        if (!face.nextPicture)
            return;
        SampleQuads next[CellSize];
        findColors(seen, *face.nextPicture, first, last, next);
        const I8 part = repeat({face.nextPart, face.nextPart, face.nextPart, face.nextPart});
        const auto blend = [&](I8 from, I8 to) {
            return addShorts(from, multiplyParts(subtractShorts(to, from), part));
        };
        for (int y = first; y < last; ++y)
            colors[y] = {blend(colors[y].low, next[y].low), blend(colors[y].high, next[y].high)};
    }

    // All of the tile, if no highlight is small enough to hide between the places that are looked at.
    void findTileShine(const FaceRun& run, PlainFace& face) const
    {
        constexpr float Wide = 0.25f;
        if (!face.mayShine || frame_.view.isParallel ||
            run.shape->look->highlights.steepness * HalfTile > Wide * frame_.view.focalLength)
            return;
        face.shine = findShine(face, run, -HalfTile, -HalfTile, TileSize);
        face.mayShine = face.shine.isAny || !face.shine.isEven;
    }

private:
    void findColors(const SeenFace& seen, const DrawnPicture::Level& picture, int first, int last,
                    SampleQuads (&colors)[CellSize]) const
    {
        const PlainFace& face = seen.face;
        const LevelOfAll level(picture);
        // First all places and then all texels: to go from one to the other takes long, and rows need not
        // wait for each other.
        TexelPlaces places[CellSize];
        if (face.hasPicture && !placeEvenly(seen, level, first, last, places))
            placeExactly(seen, level, first, last, places);
        const PlainFace::Steps& steps = face.steps;
        const I8 own = repeat(steps.own), ofTexel = repeat(steps.ofTexel), shine = repeat(steps.shine),
                 ofTexelShine = repeat(steps.ofTexelShine);
        for (int y = first; y < last; ++y) {
            const SampleQuads texels = face.hasPicture ? readTexels(level, places[y]) : SampleQuads{};
            SampleQuads& color = colors[y];
            color = texels.changed([&](I8 texel) { return addWithin(own, multiplyParts(texel, ofTexel)); });
            if (!seen.shine.isAny)
                continue;
            const F8 strength =
                seen.shine.isEven ? seen.shine.rows.at(y) : shineAt(face, seen.run, seen.x(), seen.y(y));
            const SampleQuads shown = SampleQuads::spread(truncate(strength * float{PlainFace::LightSteps}));
            const auto add = [&](I8 light, I8 texel, I8 part) {
                const I8 answer = addWithin(shine, multiplyParts(texel, ofTexelShine));
                return addWithin(light, multiplyParts(answer, part));
            };
            color = {add(color.low, texels.low, shown.low), add(color.high, texels.high, shown.high)};
        }
    }

    F8 depthAt(const FaceRun& run, F8 x, F8 y) const
    {
        return frame_.view.isParallel ? all(1) : 1.0f / keyAt(run, x, y);
    }

    void placeExactly(const SeenFace& seen, const LevelOfAll& level, int first, int last,
                      TexelPlaces (&places)[CellSize]) const
    {
        const PlainFace& face = seen.face;
        const F8 x = seen.x();
        for (int row = first; row < last; ++row) {
            const F8 y = seen.y(row), depth = depthAt(seen.run, x, y);
            const auto place = [&](const float(&plane)[3], float lowest, float highest) {
                return clamp((plane[0] * x + (plane[1] * y + plane[2])) * depth, lowest, highest);
            };
            places[row] = placeTexels(level, place(face.u, face.lowestU, face.highestU),
                                      place(face.v, face.lowestV, face.highestV));
        }
    }

    // From the corners of the cell, as most faces are so flat in it that this shows no difference. Else
    // false.
    bool placeEvenly(const SeenFace& seen, const LevelOfAll& level, int first, int last,
                     TexelPlaces (&places)[CellSize]) const
    {
        constexpr float Unseen = TexelSteps / 16.0f, Across = CellSize - 1;
        const PlainFace& face = seen.face;
        if (face.highestU > 1 || face.highestV > 1)
            return false;
        const F8 x = SquareX * Across + (seen.left + 0.5f), y = SquareY * Across + (seen.bottom + 0.5f),
                 depth = depthAt(seen.run, x, y);
        const float columns = level.columns * TexelSteps, rows = level.rows * TexelSteps;
        const F8 u = (face.u[0] * x + (face.u[1] * y + face.u[2])) * depth * columns,
                 v = (face.v[0] * x + (face.v[1] * y + face.v[2])) * depth * rows;
        // Also no number is a reason.
        if (bits((findBend(u) < Unseen) & (findBend(v) < Unseen)) != 0xFF)
            return false;
        const EvenRows right(u, CellSize, 0, 0), up(v, CellSize, 0, 0);
        const float left = face.lowestU * columns, rightmost = face.highestU * columns,
                    lowest = face.lowestV * rows, highest = face.highestV * rows;
        for (int row = first; row < last; ++row)
            places[row] = placeTexels(level, truncate(clamp(right.at(row), left, rightmost)),
                                      truncate(clamp(up.at(row), lowest, highest)));
        return true;
    }

    F8 shineAt(const PlainFace& face, const FaceRun& run, F8 x, F8 y) const
    {
        const auto [nx, ny, nz] = face.normal;
        const F8 key = keyAt(run, x, y);
        return lightAt(frame_.workLights, &run.shape->look->highlights, {all(nx), all(ny), all(nz)},
                       viewFrom(frame_.view, x + tile_.x, y + tile_.y, key))
            .shine;
    }

    // Where the corners of a square tell how bright it is elsewhere, nobody looks at its pixels.
    SquareShine findShine(const PlainFace& face, const FaceRun& run, float left, float bottom, int size) const
    {
        constexpr float Unseen = 0.003f;
        const float across = static_cast<float>(size - 1);
        const F8 shine =
            shineAt(face, run, SquareX * across + (left + 0.5f), SquareY * across + (bottom + 0.5f));
        return {bits(shine > 0.0f) != 0,
                !bits(findBend(shine) * face.mostShine > Unseen),
                {shine[0], shine[1], shine[2], shine[3]}};
    }

    const FrameData& frame_;
    const TilePlace tile_;
};

} // namespace qorin::QORIN_LEVEL
