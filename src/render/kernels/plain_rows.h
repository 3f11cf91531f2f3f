// The colours of a plain face in rows of pixels. What changes evenly is found at the corners of a cell, or of
// the tile, and most faces change evenly.
//
//     PlainRows rows(frame, tile);
//     rows.findPixels(rows.see(run, face, row, column), 0, CellSize, pixels);
#pragma once

#include "render/kernels/pixels.h"
#include "render/kernels/plain_faces.h"

namespace qorin::QORIN_LEVEL {

// What changes evenly across a cell. The corners are the middles of the outermost pixels of a square, and the
// cell's lower left pixel is any pixel of it.
struct EvenRows {
    F8 lowest, step;

    template <class Corners>
    EvenRows(const Corners& corners, float size, float x, float y)
    {
        const float part = 1 / size;
        const F8 across = (LaneNumbers + x) * part, low = corners[0] + across * (corners[1] - corners[0]),
                 high = corners[2] + across * (corners[3] - corners[2]);
        step = (high - low) * part;
        lowest = low + step * y;
    }
    F8 at(int row) const { return lowest + step * static_cast<float>(row); }
};

// What changes evenly in a cell, as 16-bit numbers that are not negative: the first row, and what the last
// one has more.
class EvenQuads {
public:
    using Quad = std::int16_t[4];

    EvenQuads() = default;
    // From the outermost pixels, the lower ones and then the upper ones.
    explicit EvenQuads(const Quad& a, const Quad& b, const Quad& c, const Quad& d) : first_(row(a, b))
    {
        const SampleQuads last = row(c, d);
        change_ = {subtractShorts(last.low, first_.low), subtractShorts(last.high, first_.high)};
    }
    SampleQuads at(int row) const
    {
        const I8 way = allInts(partOf(row));
        return {addShorts(first_.low, multiplyParts(change_.low, way)),
                addShorts(first_.high, multiplyParts(change_.high, way))};
    }

private:
    // Of the way to the last pixel, twice.
    static constexpr std::int32_t partOf(int pixel) { return INT16_MAX / (CellSize - 1) * pixel * 0x10001; }

    static SampleQuads row(const Quad& left, const Quad& right)
    {
        constexpr I8 Low{partOf(0), partOf(0), partOf(1), partOf(1),
                         partOf(4), partOf(4), partOf(5), partOf(5)},
            High{partOf(2), partOf(2), partOf(3), partOf(3), partOf(6), partOf(6), partOf(7), partOf(7)};
        const I8 first = repeat(left), change = subtractShorts(repeat(right), first);
        return {addShorts(first, multiplyParts(change, Low)), addShorts(first, multiplyParts(change, High))};
    }

    SampleQuads first_, change_;
};

// What a face shows in a cell, in the light there.
struct CellLight {
    LightChange change = LightChange::None; // then it shows what its steps say
    EvenQuads own, ofTexel;                 // where it changes evenly
};

// One face in a cell, or all of one shape.
struct SeenFace {
    const FaceRun& run;
    const PlainFace& face;
    const CellLight& light;
    float left, bottom;

    // The middles of a row of pixels.
    F8 x() const { return LaneNumbers + (left + 0.5f); }
    F8 y(int row) const { return all(bottom + 0.5f + static_cast<float>(row)); }

    // Whether a face without a picture hardly changes in the cell. Where it does so at all, `color` gets the
    // light of its middle.
    bool findOneColor(FaceColor& color) const
    {
        if (light.change != LightChange::Even)
            return light.change == LightChange::None;
        constexpr float Unseen = 0.008f;
        const Vector<F8> lowest = toLight(light.own.at(0)), highest = toLight(light.own.at(CellSize - 1));
        const F8 first[3]{lowest.x, lowest.y, lowest.z}, last[3]{highest.x, highest.y, highest.z};
        for (int i = 0; i < 3; ++i) {
            const F8 least = min(first[i], last[i]), most = max(first[i], last[i]);
            const float low = min(least[0], least[CellSize - 1]), high = max(most[0], most[CellSize - 1]);
            if (high - low > Unseen)
                return false;
            color.light[i] = (low + high) * 0.5f;
        }
        return true;
    }
};

class PlainRows {
public:
    PlainRows(const FrameData& frame, const TilePlace& tile) : frame_(frame), tile_(tile) {}

    // Where a face has light that changes, `light` is to tell how.
    SeenFace see(const FaceRun& run, const PlainFace& face, int row, int column, CellLight& light) const
    {
        const auto corner = placeCell(row, column);
        light.change = face.change;
        if (face.change != LightChange::None)
            findLight(run, face, corner, light);
        return {run, face, light, corner.x, corner.y};
    }

    // Of a face, from the first row of a cell to before the last one.
    void findPixels(const SeenFace& seen, int first, int last, I8 (&pixels)[CellSize]) const
    {
        if (!seen.face.hasPicture && seen.light.change == LightChange::None) {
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
        const auto show = [&](int y, const SampleQuads& own, const SampleQuads& ofTexel) {
            if (!face.hasPicture) {
                colors[y] = own;
                return;
            }
            const SampleQuads texels = readTexels(level, places[y]);
            colors[y] = {addWithin(own.low, multiplyParts(texels.low, ofTexel.low)),
                         addWithin(own.high, multiplyParts(texels.high, ofTexel.high))};
        };
        switch (seen.light.change) {
        case LightChange::None: {
            const I8 own = repeat(face.steps.own), ofTexel = repeat(face.steps.ofTexel);
            for (int y = first; y < last; ++y)
                show(y, {own, own}, {ofTexel, ofTexel});
            return;
        }
        case LightChange::Even:
            for (int y = first; y < last; ++y)
                show(y, seen.light.own.at(y), face.hasPicture ? seen.light.ofTexel.at(y) : SampleQuads{});
            return;
        case LightChange::Uneven:
            for (int y = first; y < last; ++y) {
                const ShownLight light = showAt(frame_, tile_, seen.run, face, seen.x(), seen.y(y));
                show(y, toSteps(light.own, PlainFace::LightSteps),
                     face.hasPicture ? toSteps(light.ofTexel, PlainFace::TexelLightSteps) : SampleQuads{});
            }
        }
    }

    static SampleQuads toSteps(const F8 (&light)[3], float steps)
    {
        const auto channel = [&](int i) { return truncate(clamp(light[i] * steps, 0, INT16_MAX)); };
        return SampleQuads::join(channel(0), channel(1), channel(2), PlainFace::LightSteps);
    }

    void findLight(const FaceRun& run, const PlainFace& face, CellPlace corner, CellLight& light) const
    {
        if (face.change == LightChange::Even)
            return spread(face.light, face.hasPicture, corner, light);
        SquareLight cell;
        cell.left = corner.x + 0.5f;
        cell.bottom = corner.y + 0.5f;
        cell.size = CellSize - 1;
        light.change = findChange(frame_, tile_, run, face, cell);
        if (light.change == LightChange::Even)
            spread(cell, face.hasPicture, corner, light);
    }

    // From a square to a cell.
    static void spread(const SquareLight& square, bool hasPicture, CellPlace corner, CellLight& light)
    {
        const float part = 1 / square.size, x = (corner.x + 0.5f - square.left) * part,
                    y = (corner.y + 0.5f - square.bottom) * part;
        const F8 lowerLeft = load(square.corners[0]), lowerRight = load(square.corners[1]),
                 left = load(square.corners[2]) - lowerLeft, right = load(square.corners[3]) - lowerRight;
        alignas(32) std::int16_t steps[4][2][4]; // at the corners of the cell, own and ofTexel
        for (int row = 0; row < 2; ++row) {
            const float up = row ? y + (CellSize - 1) * part : y;
            const F8 first = lowerLeft + left * up, change = lowerRight + right * up - first;
            store(steps[2 * row], first + change * x);
            store(steps[2 * row + 1], first + change * (x + (CellSize - 1) * part));
        }
        light.own = EvenQuads(steps[0][0], steps[1][0], steps[2][0], steps[3][0]);
        if (hasPicture)
            light.ofTexel = EvenQuads(steps[0][1], steps[1][1], steps[2][1], steps[3][1]);
    }
    static void store(std::int16_t (&to)[2][4], F8 steps)
    {
        using EightShorts = std::int16_t __attribute__((vector_size(16)));
        const auto shorts = __builtin_convertvector(truncate(clamp(steps, 0, INT16_MAX)), EightShorts);
        std::memcpy(to, &shorts, sizeof shorts);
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
        const EvenRows right(u, Across, 0, 0), up(v, Across, 0, 0);
        const float left = face.lowestU * columns, rightmost = face.highestU * columns,
                    lowest = face.lowestV * rows, highest = face.highestV * rows;
        for (int row = first; row < last; ++row)
            places[row] = placeTexels(level, truncate(clamp(right.at(row), left, rightmost)),
                                      truncate(clamp(up.at(row), lowest, highest)));
        return true;
    }

    const FrameData& frame_;
    const TilePlace tile_;
};

} // namespace qorin::QORIN_LEVEL
