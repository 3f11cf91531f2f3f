// The pixels of a refined frame's cell in which several faces are seen. Each face is coloured once for a
// pixel and counts by its part of it: four samples tell that, and sixteen where the colours differ much.
//
//     FaceBlender blender(frame, memory);
//     if (blender.choose(row, column))          // few enough faces
//         blender.blend(colourOf, pixels);      // colourOf(i, y): a row of pixels on the face number(i)
#pragma once

#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

class FaceBlender {
public:
    FaceBlender(const FrameData& frame, const TileMemory& memory) : frame_(frame), memory_(memory)
    {
        // Colours of rows where a face is not seen count nothing, but they have to be numbers.
        std::memset(colours_, 0, sizeof colours_);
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

    static constexpr int MostFaces = 16;
    int count() const { return count_; }
    std::int32_t number(int i) const { return numbers_[i]; }

    template <class ColourOf>
    void blend(const ColourOf& colourOf, Vector<F8> (&pixels)[CellSize])
    {
        for (int i = 0; i < count_; ++i)
            addColours(i, rows_[i], colourOf);
        if (frame_.refinement.isOn && findSharpPixels()) {
            addSamples();
            for (int i = 0; i < count_; ++i)
                addColours(i, newRows_[i], colourOf);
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

    template <class ColourOf>
    void addColours(int i, unsigned rows, const ColourOf& colourOf)
    {
        for (; rows; rows &= rows - 1) {
            const int y = __builtin_ctz(rows);
            const Vector<F8> colour = colourOf(i, y);
            colours_[i][y] = {clamp(colour.x, 0, 1), clamp(colour.y, 0, 1), clamp(colour.z, 0, 1)};
        }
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

    // A plane at the lower left corners of eight pixels, and how much it changes from there to each sample.
    struct PixelPlane {
        F8 corners;
        alignas(32) float steps[MoreSamples + 4];
    };
    struct PixelFace {
        int number, edgeCount;
        float tolerance;
        PixelPlane key, edges[4];
    };

    // The plane in the cell.
    struct Plane {
        float x, y, c;
    };

    // In the order of the scene, which decides where two are equally near.
    void addSamples()
    {
        alignas(32) float stepX[MoreSamples + 4] = {}, stepY[MoreSamples + 4] = {};
        for (int i = 0; i < MoreSamples; ++i) {
            const SampleGrid& samples = frame_.refinement.samples[i / Samples];
            stepX[i] = samples.x[0][i % Samples];
            stepY[i] = samples.y[0][i % Samples];
        }
        takePlanes(stepX, stepY);
        for (int i = 0; i < count_; ++i)
            newRows_[i] = 0;
        for (int first = 0; first < pixelCount_; first += 8)
            addSamplesOf(first, pixelCount_ - first < 8 ? pixelCount_ - first : 8);
    }

    void takePlanes(const float* stepX, const float* stepY)
    {
        constexpr float HalfCell = CellSize / 2, Outside = HalfCell + 0.01f;
        planeCount_ = 0;
        background_ = -1;
        for (int i = 0; i < count_; ++i) {
            if (numbers_[i] == TileCells::Empty) {
                background_ = i;
                continue;
            }
            const FaceRun& run = memory_.runs.items[numbers_[i]];
            int place = planeCount_++;
            for (; place > 0 && orderOf(order_[place - 1]) > run.shape->order; --place)
                order_[place] = order_[place - 1];
            order_[place] = i;
            PixelFace& face = faces_[i];
            const auto take = [&](float x, float y, float c, Plane& plane, PixelPlane& pixels) {
                plane = {x, y, c + (x * place_.x + y * place_.y)};
                for (int step = 0; step < MoreSamples + 4; step += 8)
                    store(pixels.steps + step, load(stepX + step) * x + load(stepY + step) * y);
            };
            take(run.keyX, run.keyY, run.keyC, keys_[i], face.key);
            const float key = run.keyX * HalfCell + (run.keyY * HalfCell + keys_[i].c);
            face.tolerance = abs(key) * frame_.view.keyTolerance + frame_.view.keySlack;
            face.edgeCount = 0;
            for (int edge = 0; edge < 4; ++edge) {
                const float x = run.edgeX[edge], y = run.edgeY[edge], c = run.edgeC[edge];
                if (x * (place_.x + HalfCell) + (y * (place_.y + HalfCell) + c) >=
                    (abs(x) + abs(y)) * Outside)
                    continue;
                take(x, y, c, edges_[i][face.edgeCount], face.edges[face.edgeCount]);
                ++face.edgeCount;
            }
        }
    }
    std::uint64_t orderOf(int i) const { return memory_.runs.items[numbers_[i]].shape->order; }

    void addSamplesOf(int first, int pixelCount)
    {
        const I8 pixels = load(pixels_ + first);
        const F8 x = toFloats(pixels & (CellSize - 1)), y = toFloats(pixels >> 3);
        const auto at = [&](const Plane& plane) { return plane.x * x + (plane.y * y + plane.c); };
        for (int i = 0; i < planeCount_; ++i) {
            PixelFace& face = faces_[order_[i]];
            face.key.corners = at(keys_[order_[i]]);
            for (int edge = 0; edge < face.edgeCount; ++edge)
                face.edges[edge].corners = at(edges_[order_[i]][edge]);
        }
        I8 counts[MostFaces] = {};
        for (int sample = 0; sample < MoreSamples; ++sample) {
            I8 seen = allInts(background_);
            F8 nearest = all(frame_.view.farthestKey);
            for (int i = 0; i < planeCount_; ++i) {
                const PixelFace& face = faces_[order_[i]];
                const F8 key = face.key.corners + face.key.steps[sample];
                I8 wins = (key - face.tolerance > nearest) & (key < frame_.view.nearestKey);
                for (int edge = 0; edge < face.edgeCount; ++edge)
                    wins &= face.edges[edge].corners + face.edges[edge].steps[sample] >= 0.0f;
                nearest = wins ? key : nearest;
                seen = wins ? allInts(order_[i]) : seen;
            }
            for (int i = 0; i < count_; ++i)
                counts[i] -= seen == i;
        }
        for (int i = 0; i < count_; ++i) {
            alignas(32) float found[8];
            store(found, toFloats(counts[i]));
            for (int lane = 0; lane < pixelCount; ++lane) {
                const int pixel = pixels_[first + lane], row = pixel / CellSize;
                shares_[i][row][pixel % CellSize] += found[lane];
                newRows_[i] |= (found[lane] > 0 ? 1u : 0u) << row;
            }
            newRows_[i] &= ~rows_[i];
        }
    }

    const FrameData& frame_;
    const TileMemory& memory_;
    TileVisibility<SampleGrid::RefinedGroups>::CellPlace place_;
    int count_ = 0, planeCount_ = 0, pixelCount_ = 0, background_ = -1;
    std::int32_t numbers_[MostFaces];
    int order_[MostFaces];
    unsigned rows_[MostFaces], newRows_[MostFaces]; // where the face is seen, a bit for each
    I8 seen_[CellSize][Samples];
    alignas(32) float shares_[MostFaces][CellSize][CellSize]; // samples of each pixel
    Vector<F8> colours_[MostFaces][CellSize];
    PixelFace faces_[MostFaces];
    Plane keys_[MostFaces], edges_[MostFaces][4];
    std::int32_t pixels_[CellSize * CellSize + 8]; // that get more samples
};

} // namespace qorin::QORIN_LEVEL
