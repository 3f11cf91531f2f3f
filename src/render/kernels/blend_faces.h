// The pixels of a refined frame's cell in which several faces are seen. Each face is coloured once for a
// pixel and counts by its part of it: four samples tell that, and sixteen where the colours differ much.
//
//     FaceBlender blender(frame, memory);
//     if (blender.choose(row, column))           // few enough faces
//         blender.blend(findColours, pixels);
//
// `findColours(i, first, last, colours)` fills rows of pixels with the colours of the face number(i), from
// the first row to before the last one.
#pragma once

#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

class FaceBlender {
public:
    static constexpr int MostFaces = TileMemory::MostBlendedFaces;

    FaceBlender(const FrameData& frame, TileMemory& memory)
        : frame_(frame),
          memory_(memory),
          colours_(reinterpret_cast<Vector<F8> (*)[CellSize]>(memory.blendedColours))
    {
    }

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

    template <class FindColours>
    void blend(const FindColours& findColours, Vector<F8> (&pixels)[CellSize])
    {
        for (int i = 0; i < count_; ++i)
            addColours(i, rows_[i], findColours);
        if (frame_.refinement.isOn && findSharpPixels()) {
            addSamples();
            for (int i = 0; i < count_; ++i)
                addColours(i, newRows_[i], findColours);
        }
        for (int y = 0; y < CellSize; ++y) {
            F8 total{};
            Vector<F8> sum{};
            for (int i = 0; i < count_; ++i) {
                const F8 share = load(shares_[i][y]);
                total += share;
                sum = sum + colours_[i][y] * share;
            }
            pixels[y] = sum * (1.0f / total);
        }
    }

private:
    static constexpr int Samples = 4; // of a pixel
    static constexpr int MoreSamples = Refinement::Passes * Samples;

    bool addFace(std::int32_t number)
    {
        if (count_ == MostFaces)
            return false;
        unsigned rows = 0;
        for (int y = 0; y < CellSize; ++y) {
            const auto& [a, b, c, d] = seen_[y];
            const I8 count = (a == number) + (b == number) + (c == number) + (d == number);
            store(shares_[count_][y], toFloats(-count));
            rows |= (bits(count) ? 1u : 0u) << y;
        }
        rows_[count_] = rows;
        numbers_[count_] = number;
        count_ += rows ? 1 : 0; // else hidden by what came later
        return true;
    }

    template <class FindColours>
    void addColours(int i, unsigned rows, const FindColours& findColours)
    {
        if (!rows)
            return;
        const int first = __builtin_ctz(rows), last = 32 - __builtin_clz(rows);
        Vector<F8>(&colours)[CellSize] = colours_[i];
        findColours(i, first, last, colours);
        for (int y = first; y < last; ++y)
            colours[y] = {clamp(colours[y].x, 0, 1), clamp(colours[y].y, 0, 1), clamp(colours[y].z, 0, 1)};
    }

    struct Range {
        Vector<F8> lowest, highest;

        void add(const Vector<F8>& low, const Vector<F8>& high)
        {
            lowest = {min(lowest.x, low.x), min(lowest.y, low.y), min(lowest.z, low.z)};
            highest = {max(highest.x, high.x), max(highest.y, high.y), max(highest.z, high.z)};
        }
    };

    template <class T>
    static T fromRight(T v)
    {
        return __builtin_shufflevector(v, v, 1, 2, 3, 4, 5, 6, 7, 7);
    }
    template <class T>
    static T fromLeft(T v)
    {
        return __builtin_shufflevector(v, v, 0, 0, 1, 2, 3, 4, 5, 6);
    }
    static Vector<F8> fromRight(const Vector<F8>& v)
    {
        return {fromRight(v.x), fromRight(v.y), fromRight(v.z)};
    }

    // Lists the pixels at edges that lie in a square of 2 x 2 whose colours differ by more than the
    // threshold.
    bool findSharpPixels()
    {
        unsigned sharp[CellSize] = {};
        Range below{};
        for (int y = 0; y < CellSize; ++y) {
            Range range = findRange(y);
            range.add(fromRight(range.lowest), fromRight(range.highest));
            Range both = range;
            if (y)
                both.add(below.lowest, below.highest);
            const unsigned found = findSharp(both), pair = found | found << 1;
            sharp[y ? y - 1 : 0] |= pair;
            sharp[y] |= pair;
            below = range;
        }
        pixelCount_ = 0;
        for (int y = 0; y < CellSize; ++y)
            for (unsigned left = sharp[y] & 0xFF ? sharp[y] & findEdges(y) : 0; left; left &= left - 1)
                pixels_[pixelCount_++] = y * CellSize + __builtin_ctz(left);
        return pixelCount_;
    }

    Range findRange(int y) const
    {
        Range range{{all(1), all(1), all(1)}, {}};
        for (int i = 0; i < count_; ++i) {
            const I8 isSeen = load(shares_[i][y]) > 0.0f;
            const auto& [r, g, b] = colours_[i][y];
            range.add({isSeen ? r : all(1), isSeen ? g : all(1), isSeen ? b : all(1)},
                      {isSeen ? r : F8{}, isSeen ? g : F8{}, isSeen ? b : F8{}});
        }
        return range;
    }

    unsigned findSharp(const Range& range) const
    {
        const float(&thresholds)[3] = frame_.refinement.thresholds;
        return bits((range.highest.x - range.lowest.x >= thresholds[0]) |
                    (range.highest.y - range.lowest.y >= thresholds[1]) |
                    (range.highest.z - range.lowest.z >= thresholds[2]));
    }

    // Pixels whose samples, with the nearest ones of their neighbours, show more than one face.
    unsigned findEdges(int y) const
    {
        const auto& [lowLeft, lowRight, highLeft, highRight] = seen_[y];
        const I8 face = lowLeft;
        I8 others = (lowRight != face) | (highLeft != face) | (highRight != face);
        const I8 left = (fromLeft(lowRight) != face) | (fromLeft(highRight) != face),
                 right = (fromRight(lowLeft) != face) | (fromRight(highLeft) != face);
        others |= (left & lanesOf(0xFE)) | (right & lanesOf(0x7F));
        if (y > 0)
            others |= (seen_[y - 1][2] != face) | (seen_[y - 1][3] != face);
        if (y < CellSize - 1)
            others |= (seen_[y + 1][0] != face) | (seen_[y + 1][1] != face);
        return bits(others);
    }

    // A plane in the cell, and how much it falls from the lower left corner of a pixel to each new sample, at
    // the least and at the most.
    struct SteppedPlane {
        float x, y, c;
        float least, most;
        alignas(32) float falls[MoreSamples + 4];

        F8 at(F8 columns, F8 rows) const { return x * columns + (y * rows + c); }
    };
    struct SteppedFace {
        int number, edgeCount;
        std::uint64_t order;
        float tolerance;
        SteppedPlane key, edges[4]; // only those that go through the cell
    };

    void addSamples()
    {
        takePlanes();
        for (int i = 0; i < count_; ++i)
            newRows_[i] = 0;
        for (int first = 0; first < pixelCount_; first += 8)
            addSamplesOf(first, pixelCount_ - first < 8 ? pixelCount_ - first : 8);
    }

    // In the order of the scene, which decides where two are equally near.
    void takePlanes()
    {
        alignas(32) float right[MoreSamples + 4] = {}, up[MoreSamples + 4] = {};
        for (int i = 0; i < MoreSamples; ++i) {
            const SampleGrid& samples = frame_.refinement.samples[i / Samples];
            right[i] = samples.x[0][i % Samples];
            up[i] = samples.y[0][i % Samples];
        }
        const auto step = [&](float x, float y, float c, SteppedPlane& plane) {
            plane.x = x;
            plane.y = y;
            plane.c = c + (x * place_.x + y * place_.y);
            plane.least = -(max(x, 0) + max(y, 0));
            plane.most = -(min(x, 0) + min(y, 0));
            for (int i = 0; i < MoreSamples + 4; i += 8)
                store(plane.falls + i, load(right + i) * -x - load(up + i) * y);
        };
        constexpr float HalfCell = CellSize / 2, Outside = HalfCell + 0.01f;
        const float middleX = place_.x + HalfCell, middleY = place_.y + HalfCell;
        faceCount_ = 0;
        background_ = -1;
        for (int i = 0; i < count_; ++i) {
            if (numbers_[i] == TileCells::Empty) {
                background_ = i;
                continue;
            }
            const FaceRun& run = memory_.runs.items[numbers_[i]];
            SteppedFace& face = faces_[i];
            face.number = i;
            face.order = run.shape->order;
            int place = faceCount_++;
            for (; place > 0 && sorted_[place - 1]->order > face.order; --place)
                sorted_[place] = sorted_[place - 1];
            sorted_[place] = &face;

            const float key = run.keyX * middleX + (run.keyY * middleY + run.keyC);
            face.tolerance = abs(key) * frame_.view.keyTolerance + frame_.view.keySlack;
            step(run.keyX, run.keyY, run.keyC, face.key);
            face.edgeCount = 0;
            for (int edge = 0; edge < 4; ++edge) {
                const float x = run.edgeX[edge], y = run.edgeY[edge], c = run.edgeC[edge];
                if (x * middleX + (y * middleY + c) < (abs(x) + abs(y)) * Outside)
                    step(x, y, c, face.edges[face.edgeCount++]);
            }
        }
    }

    // What the new samples of eight pixels show: the number of a face, and its key.
    struct NewSamples {
        F8 nearest[MoreSamples];
        I8 seen[MoreSamples];
    };

    // False when the face comes near none of the pixels.
    bool enter(const SteppedFace& face, F8 columns, F8 rows, NewSamples& samples) const
    {
        I8 wins[MoreSamples];
        for (I8& isInside : wins)
            isInside = allInts(-1);
        for (int i = 0; i < face.edgeCount; ++i) {
            const SteppedPlane& edge = face.edges[i];
            const F8 corners = edge.at(columns, rows);
            if (!bits(corners >= edge.least))
                return false;
            if (bits(corners >= edge.most) != 0xFF)
                for (int sample = 0; sample < MoreSamples; ++sample)
                    wins[sample] &= corners >= edge.falls[sample];
        }
        const F8 corners = face.key.at(columns, rows);
        for (int sample = 0; sample < MoreSamples; ++sample) {
            const F8 key = corners - face.key.falls[sample];
            F8& nearest = samples.nearest[sample];
            const I8 isSeen =
                wins[sample] & (key - face.tolerance > nearest) & (key < frame_.view.nearestKey);
            nearest = isSeen ? key : nearest;
            samples.seen[sample] = isSeen ? allInts(face.number) : samples.seen[sample];
        }
        return true;
    }

    void addSamplesOf(int first, int pixelCount)
    {
        const I8 pixels = load(pixels_ + first);
        const F8 columns = toFloats(pixels & (CellSize - 1)), rows = toFloats(pixels >> 3);
        NewSamples samples;
        for (int i = 0; i < MoreSamples; ++i) {
            samples.nearest[i] = all(frame_.view.farthestKey);
            samples.seen[i] = allInts(background_);
        }
        int near[MostFaces], nearCount = 0;
        if (background_ >= 0)
            near[nearCount++] = background_;
        for (int i = 0; i < faceCount_; ++i)
            if (enter(*sorted_[i], columns, rows, samples))
                near[nearCount++] = sorted_[i]->number;
        for (int i = 0; i < nearCount; ++i) {
            I8 count{};
            for (const I8& seen : samples.seen)
                count -= seen == near[i];
            addShares(near[i], count, first, pixelCount);
        }
    }

    void addShares(int number, I8 counts, int first, int pixelCount)
    {
        alignas(32) float found[8];
        store(found, toFloats(counts));
        unsigned rows = 0;
        for (int i = 0; i < pixelCount; ++i) {
            const int pixel = pixels_[first + i], row = pixel / CellSize;
            shares_[number][row][pixel % CellSize] += found[i];
            rows |= (found[i] > 0 ? 1u : 0u) << row;
        }
        newRows_[number] |= rows & ~rows_[number];
    }

    const FrameData& frame_;
    const TileMemory& memory_;
    TileVisibility<SampleGrid::RefinedGroups>::CellPlace place_;

    int count_ = 0;
    std::int32_t numbers_[MostFaces];
    unsigned rows_[MostFaces];    // where four samples show the face, a bit for each
    unsigned newRows_[MostFaces]; // and where only more samples do
    I8 seen_[CellSize][Samples];
    alignas(32) float shares_[MostFaces][CellSize][CellSize]; // samples of each pixel
    Vector<F8> (*const colours_)[CellSize];

    int pixelCount_ = 0;
    std::int32_t pixels_[CellSize * CellSize + 8] = {}; // that get more samples
    int faceCount_ = 0, background_ = -1;
    SteppedFace faces_[MostFaces];
    const SteppedFace* sorted_[MostFaces];
};

} // namespace qorin::QORIN_LEVEL
