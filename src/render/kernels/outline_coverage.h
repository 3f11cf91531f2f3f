// How much of each pixel at the outline of fine meshes is covered, whatever is seen there: FacetSmoother asks
// no more than that. Seen from the side, faces are so narrow that many lie between the samples of a tile, and
// to look for the nearest one of each sample would take as long as all the rest. Where a few larger faces
// share a pixel, CellFaces tells the part of each.
//
//     OutlineCoverage outlines(frame, memory);
//     outlines.addGround(x, y, pixels);         // and addRim, for all that are to be looked at
//     outlines.find(left, bottom);
//     outlines.forEach([](int x, int y, int samples) { ... });
#pragma once

#include "render/kernels/blocks.h"
#include "render/kernels/tile_faces.h"

namespace qorin::QORIN_LEVEL {

class OutlineCoverage {
public:
    static constexpr int Samples = 16; // of a pixel

    OutlineCoverage(const FrameData& frame, TileMemory& memory) : frame_(frame), memory_(memory)
    {
        for (int i = 0; i < Samples; ++i) {
            const int pass = frame.refinement.isOn ? i / 4 : 0;
            const SampleGrid& samples = pass ? frame.refinement.samples[pass - 1] : frame.samples;
            right_[i] = samples.x[0][i % 4];
            up_[i] = samples.y[0][i % 4];
        }
    }

    // Some of eight pixels in a row, a bit for each, whose middle shows nothing. Those that no face touches
    // are not told.
    void addGround(int x, int y, unsigned pixels) { wanted_[y] |= std::uint64_t{pixels} << x; }

    // Some of eight pixels in a row whose middle shows a face.
    void addRim(int x, int y, unsigned pixels)
    {
        wanted_[y] |= std::uint64_t{pixels} << x;
        touched_[y] |= std::uint64_t{pixels} << x;
    }

    // The tile lies there in the picture.
    void find(int left, int bottom)
    {
        if (!isWanted({0, 0, TileSize - 1, TileSize - 1}))
            return;
        SampleGrid anywhere; // in a pixel
        anywhere.lowest = 0;
        anywhere.highest = 1;
        TileFaces faces(frame_.view, anywhere, false, memory_, placeTile(frame_.view, left, bottom));
        for (std::uint32_t i = 0; i < memory_.shapes.opaque.count; ++i) {
            const StripShape& shape = memory_.shapes.opaque[i];
            if (!touchesTile(shape, left) || !isWanted(rectInTile(shape, left, bottom)))
                continue;
            faces.place(*shape.shape);
            faces.visitAll([&](const float* const(&corners)[4], const TileRect& rect) {
                if (isWanted(rect))
                    cover(corners, rect);
            });
        }
    }

    template <class Visit>
    void forEach(const Visit& visit) const
    {
        for (int y = 0; y < TileSize; ++y) {
            for (std::uint64_t left = touched_[y]; left; left &= left - 1) {
                const int x = __builtin_ctzll(left);
                visit(x, y, __builtin_popcount(covered_[y][x]));
            }
        }
    }

private:
    static constexpr std::uint16_t AllSamples = (1u << Samples) - 1;

    static std::uint64_t columnsOf(const TileRect& rect)
    {
        return ~std::uint64_t{} >> (TileSize - 1 - rect.right + rect.left) << rect.left;
    }
    bool isWanted(const TileRect& rect) const
    {
        std::uint64_t found = 0;
        for (int y = rect.bottom; y <= rect.top; ++y)
            found |= wanted_[y];
        return found & columnsOf(rect);
    }

    // A side of a face as it is seen: how far inside of it the corner of the tile lies, what each pixel adds
    // to that, and what its samples do.
    struct Side {
        float x, y, corner;
        F8 samples[Samples / 8];
    };
    Side findSide(const float* from, const float* to, float sign) const
    {
        const float x = (from[1] - to[1]) * sign, y = (to[0] - from[0]) * sign;
        Side side{
            x, y, (abs(x) + abs(y)) * EdgeOverlap - x * (from[0] + HalfTile) - y * (from[1] + HalfTile), {}};
        for (int i = 0; i < Samples / 8; ++i)
            side.samples[i] = load(right_ + 8 * i) * x + load(up_ + 8 * i) * y;
        return side;
    }

    void cover(const float* const (&corners)[4], const TileRect& rect)
    {
        const auto& [a, b, c, d] = corners;
        const float area = (c[0] - a[0]) * (d[1] - b[1]) - (c[1] - a[1]) * (d[0] - b[0]),
                    sign = area > 0 ? 1.0f : -1.0f;
        const bool isTriangle = c == d;
        const Side sides[]{findSide(a, b, sign), findSide(b, c, sign), findSide(d, a, sign),
                           isTriangle ? Side{} : findSide(c, d, sign)};
        const int sideCount = isTriangle ? 3 : 4;
        for (int y = rect.bottom; y <= rect.top; ++y) {
            for (std::uint64_t left = wanted_[y] & columnsOf(rect); left; left &= left - 1) {
                const int x = __builtin_ctzll(left);
                I8 low = allInts(-1), high = low;
                for (int i = 0; i < sideCount; ++i) {
                    const Side& side = sides[i];
                    const float pixel =
                        side.x * static_cast<float>(x) + (side.y * static_cast<float>(y) + side.corner);
                    low &= side.samples[0] >= -pixel;
                    high &= side.samples[1] >= -pixel;
                }
                const unsigned found = bits(low) | bits(high) << 8;
                if (!found)
                    continue;
                std::uint16_t& samples = covered_[y][x];
                samples = static_cast<std::uint16_t>(samples | found);
                touched_[y] |= std::uint64_t{1} << x;
                if (samples == AllSamples)
                    wanted_[y] &= ~(std::uint64_t{1} << x);
            }
        }
    }

    const FrameData& frame_;
    TileMemory& memory_;
    alignas(32) float right_[Samples], up_[Samples];
    std::uint64_t wanted_[TileSize] = {}, touched_[TileSize] = {};
    std::uint16_t covered_[TileSize][TileSize] = {}; // a bit for each sample
};

} // namespace qorin::QORIN_LEVEL
