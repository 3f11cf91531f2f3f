// Smooths a tile of a refined frame that shows nothing but fine meshes. Their faces measure a few pixels and
// hardly differ from the next ones, so the tile is first painted with one sample a pixel. What four would
// show is then asked of the faces that were found, and only where one can see a difference:
//
//     FacetSmoother smoother(frame, memory, left, bottom);
//     smoother.smooth();                        // in the picture
//     if (!smoother.isDone())
//         ...                                   // draw all but smoother.doneCells() with all samples
#pragma once

#include "render/kernels/mixed_cells.h"
#include "render/kernels/outline_coverage.h"
#include "render/kernels/pixels.h"

namespace qorin::QORIN_LEVEL {

class FacetSmoother {
public:
    // `left` and `bottom` are the tile's place in the picture, in pixels.
    FacetSmoother(const FrameData& frame, TileMemory& memory, int left, int bottom)
        : frame_(frame),
          memory_(memory),
          outlines_(frame, memory),
          left_(left),
          bottom_(bottom),
          width_(frame.view.width - left < TileSize ? frame.view.width - left : TileSize),
          height_(frame.view.height - bottom < TileSize ? frame.view.height - bottom : TileSize)
    {
        std::memset(doneCells_, 0xFF, sizeof doneCells_);
    }

    void smooth()
    {
        copyTile();
        const Bytes sharp = findThresholds();
        for (int y = 0; y < height_; ++y)
            for (int x = 0; x < width_; x += 8)
                smoothPixels(x, y, sharp);
        smoothOutlines();
    }

    // A bit for each cell of a row. The others have sharp edges or parts too thin for one sample a pixel.
    const std::uint8_t (&doneCells() const)[CellsAcross] { return doneCells_; }
    bool isDone() const
    {
        std::uint64_t cells;
        std::memcpy(&cells, doneCells_, sizeof cells);
        return !~cells;
    }

private:
    using Bytes = std::uint8_t __attribute__((vector_size(32)));

    // The tile, and around it its last pixels once more.
    static constexpr int Stride = TileSize + 16;
    using Pixels = std::int32_t[(TileSize + 2) * Stride];
    static constexpr int placeOf(int x, int y) { return (y + 1) * Stride + x + 8; }

    std::uint8_t* target(int x, int y) const { return pixelAt(frame_, left_ + x, bottom_ + y); }

    void copyTile()
    {
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; x += CellSize) {
                const I8 faces = MixedCells<SampleGrid::PlainGroups>::facesAt(memory_.seen, y / CellSize,
                                                                              x / CellSize, y % CellSize);
                store(faces_ + placeOf(x, y), faces);
                if (const unsigned empty = bits(isEmpty(faces)))
                    outlines_.addGround(x, y, empty);
            }
            std::memcpy(pixels_ + placeOf(0, y), target(0, y), static_cast<std::size_t>(width_) * 4);
        }
        addBorder(faces_);
        addBorder(pixels_);
    }

    void addBorder(Pixels& pixels) const
    {
        for (int y = 0; y < height_; ++y) {
            pixels[placeOf(-1, y)] = pixels[placeOf(0, y)];
            store(pixels + placeOf(width_, y), allInts(pixels[placeOf(width_ - 1, y)]));
        }
        constexpr std::size_t Row = (TileSize + 2) * sizeof pixels[0];
        std::memcpy(pixels + placeOf(-1, -1), pixels + placeOf(-1, 0), Row);
        std::memcpy(pixels + placeOf(-1, height_), pixels + placeOf(-1, height_ - 1), Row);
    }

    // For blue, green, red and the opacity, which never differs.
    Bytes findThresholds() const
    {
        Bytes thresholds;
        for (int i = 0; i < 32; ++i)
            thresholds[i] =
                i % 4 == 3 ? 255
                           : static_cast<std::uint8_t>(min(frame_.refinement.thresholds[2 - i % 4], 1) * 255);
        return thresholds;
    }

    static I8 isEmpty(I8 faces) { return faces == std::int32_t{TileCells::Empty}; }

    // Eight pixels in a row, and those beside them.
    struct Neighbours {
        I8 own, left, right, below, above;

        Neighbours(const Pixels& pixels, int place)
            : own(load(pixels + place)),
              left(load(pixels + place - 1)),
              right(load(pixels + place + 1)),
              below(load(pixels + place - Stride)),
              above(load(pixels + place + Stride))
        {
        }

        // How much each byte differs among them.
        Bytes range() const
        {
            const Bytes o = (Bytes)own, l = (Bytes)left, r = (Bytes)right, b = (Bytes)below, a = (Bytes)above;
            const auto least = [](Bytes x, Bytes y) { return x < y ? x : y; };
            const auto most = [](Bytes x, Bytes y) { return x > y ? x : y; };
            return most(o, most(most(l, r), most(b, a))) - least(o, least(least(l, r), least(b, a)));
        }
    };

    void smoothPixels(int x, int y, Bytes sharp)
    {
        constexpr std::uint8_t Unseen = 3; // so many levels between neighbours
        const int place = placeOf(x, y);
        const Neighbours colors(pixels_, place);
        const Bytes range = colors.range();
        if (!bits((I8)(range > Unseen) != 0))
            return;
        const Neighbours faces(faces_, place);
        const I8 ground = isEmpty(faces.own),
                 isOutline = (isEmpty(faces.left) ^ ground) | (isEmpty(faces.right) ^ ground) |
                             (isEmpty(faces.below) ^ ground) | (isEmpty(faces.above) ^ ground);
        if (const unsigned rim = bits(isOutline & ~ground))
            outlines_.addRim(x, y, rim);
        if (bits(((I8)(range >= sharp) != 0) & ~isOutline))
            leaveCell(x, y);
        writePixels(target(x, y), findMeans(faces, colors, x, y), width_ - x);
    }

    void leaveCell(int x, int y)
    {
        std::uint8_t& cells = doneCells_[y / CellSize];
        cells = static_cast<std::uint8_t>(cells & ~(1u << x / CellSize));
    }

    // Of four samples. Those that lie beside the face of their pixel show what the nearest pixel with another
    // one shows.
    I8 findMeans(const Neighbours& faces, const Neighbours& colors, int x, int y) const
    {
        const FaceRun* runs[8];
        for (int lane = 0; lane < 8; ++lane)
            runs[lane] = apart(memory_.seen.runs.data() + faces.own[lane]);
        const auto planes = [&](const float(FacePlanes::*numbers)[4]) {
            return toColumns({runs[0]->*numbers, runs[1]->*numbers, runs[2]->*numbers, runs[3]->*numbers,
                              runs[4]->*numbers, runs[5]->*numbers, runs[6]->*numbers, runs[7]->*numbers});
        };
        const Columns edgeX = planes(&FacePlanes::edgeX), edgeY = planes(&FacePlanes::edgeY),
                      edgeC = planes(&FacePlanes::edgeC);
        I8 blueAndRed{}, greenAndOpacity{};
        const auto add = [&](int sample, I8 nextFace, I8 next, I8 second) __attribute__((always_inline))
        {
            const F8 right = LaneNumbers + (static_cast<float>(x) - HalfTile + frame_.samples.x[0][sample]);
            const float up = static_cast<float>(y) - HalfTile + frame_.samples.y[0][sample];
            const auto isInside = [&](F8 a, F8 b, F8 c) { return a * right + (b * up + c) >= 0.0f; };
            const I8 isOwn = isInside(edgeX.x, edgeY.x, edgeC.x) & isInside(edgeX.y, edgeY.y, edgeC.y) &
                             isInside(edgeX.z, edgeY.z, edgeC.z) & isInside(edgeX.w, edgeY.w, edgeC.w);
            const I8 color = isOwn ? colors.own : nextFace != faces.own ? next : second;
            blueAndRed += color & 0x00FF00FF;
            greenAndOpacity += color >> 8 & 0x00FF00FF;
        };
        add(0, faces.below, colors.below, colors.left);
        add(1, faces.right, colors.right, colors.below);
        add(2, faces.left, colors.left, colors.above);
        add(3, faces.above, colors.above, colors.right);
        const auto mean = [](I8 sum) { return (sum + 0x00020002) >> 2 & 0x00FF00FF; };
        return mean(blueAndRed) | mean(greenAndOpacity) << 8;
    }

    void smoothOutlines()
    {
        outlines_.find(left_, bottom_);
        outlines_.forEach([&](int x, int y, int covered) {
            if (x >= width_) // the last cells may reach beyond the picture
                return;
            const int place = placeOf(x, y), other = findOther(place);
            if (other == place)
                return leaveCell(x, y);
            const bool isGround = faces_[place] == TileCells::Empty;
            const int share = isGround ? covered : OutlineCoverage::Samples - covered; // of the other one
            const std::uint32_t pixel = mix(pixels_[place], pixels_[other], share);
            std::memcpy(target(x, y), &pixel, sizeof pixel);
        });
    }

    // The nearest pixel on the other side of the outline, or the same one.
    int findOther(int place) const
    {
        const bool isGround = faces_[place] == TileCells::Empty;
        for (const int way : {-1, 1, -Stride, Stride, -Stride - 1, -Stride + 1, Stride - 1, Stride + 1})
            if ((faces_[place + way] == TileCells::Empty) != isGround)
                return place + way;
        return place;
    }

    static std::uint32_t mix(std::int32_t own, std::int32_t other, int share)
    {
        constexpr int All = OutlineCoverage::Samples;
        std::uint32_t pixel = 0;
        for (int shift = 0; shift < 32; shift += 8) {
            const int sum = (own >> shift & 0xFF) * (All - share) + (other >> shift & 0xFF) * share;
            pixel |= static_cast<std::uint32_t>((sum + All / 2) / All) << shift;
        }
        return pixel;
    }

    const FrameData& frame_;
    const TileMemory& memory_;
    OutlineCoverage outlines_;
    const int left_, bottom_, width_, height_;
    std::uint8_t doneCells_[CellsAcross];
    alignas(32) Pixels faces_, pixels_;
};

} // namespace qorin::QORIN_LEVEL
