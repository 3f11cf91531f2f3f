// Smooths the edges in a cell that PlainCells could not paint and in which nothing is transparent. Its
// samples have their colours, and nothing is drawn again. Where few faces share the cell, CellFaces tells
// which part of a pixel each of them has. Else pixels get twelve more samples each: which face such a sample
// shows is asked only of those that are seen in the same cell, and its colour is that which the face has next
// to it.
#pragma once

#include "render/kernels/cell_faces.h"

namespace qorin::QORIN_LEVEL {

class EdgeSmoother {
public:
    static constexpr int ManyFaces = 32; // in a cell

    EdgeSmoother(const FrameData& frame, ColorMemory& memory)
        : frame_(frame),
          memory_(memory),
          cellFaces_(frame, memory.seen)
    {
    }

    // `pixels` has a bit for each pixel of a row of the cell. Those with narrow faces are smoothed anyway.
    void smooth(int row, int column, std::uint8_t (&pixels)[CellSize])
    {
        firstGroup_ = (row * CellsAcross + column) * Groups;
        findNarrow(memory_.seen.cells.narrow[row][column], pixels);
        hasShadedSamples_ =
            memory_.seen.shadows.areKnown && memory_.seen.shadows.hasShadedSamples[row] >> column & 1;
        seen_ = memory_.seen.samples.data() + firstGroup_ * 8;
        forgetsShadows_ = false;
        if (hasShadedSamples_)
            forgetShadows();
        // A filter wants to know where in the pixel each face is.
        if (!frame_.filter && cellFaces_.choose(row, column, hasShadedSamples_)) {
            cellFaces_.findParts(true);
            return blendParts(pixels);
        }
        if (memory_.seen.shadows.areKnown && !hasShadedSamples_)
            forgetShadows();
        findFaces(memory_.seen.cells.narrow[row][column]);
        const auto corner = placeCell(row, column);
        // Only among short faces there are others that nobody has seen.
        bool areAllLong = true;
        for (int i = 0; i < count_; ++i)
            areAllLong &= runOf(faces_[i]).isLong;
        const float overlap = count_ > ManyFaces && !areAllLong ? findOverlap() : 0;
        bool showsSeveral = covered_ < Groups * 8;
        for (int i = 0; i < count_; ++i) {
            planes_[i] = takeEdges(runOf(faces_[i]), corner.x, corner.y, overlap);
            planes_[i].shape = shapeOf(memory_.seen, faces_[i]);
            showsSeveral |= planes_[i].shape != planes_[0].shape;
        }
        std::uint32_t smoothed = 0;
        for (int group = 0; group < Groups; ++group) {
            const unsigned both = pixels[group / GroupsAcross] >> group % GroupsAcross * 2 & 3,
                           found = (both & 1 && isAtEdge(2 * group) ? 0x0F : 0) |
                                   (both & 2 && isAtEdge(2 * group + 1) ? 0xF0 : 0) | findLent(group);
            if (found) {
                smoothGroup(group, lanesOf(found), corner.x, corner.y, showsSeveral && !areAllLong);
                smoothed |= 1u << group;
            }
        }
        // Only now, since colours are looked up among those that were there before.
        for (; smoothed; smoothed &= smoothed - 1) {
            const int group = __builtin_ctz(smoothed);
            for (int channel = 0; channel < 3; ++channel)
                store(colorsOf(channel, group),
                      load(memory_.sums[channel].data() + (firstGroup_ + group) * 8));
        }
    }

private:
    static constexpr int Groups = SampleGrid::RefinedGroups, GroupsAcross = 4; // each holds two pixels
    static constexpr int MostFaces = Groups * 8;
    static constexpr std::int32_t None = -1;

    float* colorsOf(int channel, int group) const
    {
        return memory_.colors[channel].data() + (firstGroup_ + group) * 8;
    }
    I8 facesOf(int group) const { return load(seen_ + group * 8); }

    // The parts of a face on both sides of the edge of a shadow lie in the same place, and are one again.
    void forgetShadows()
    {
        const auto first =
            static_cast<std::int32_t>(memory_.seen.firstRuns[memory_.seen.shadows.ownShapeCount]);
        for (int group = 0; group < Groups; ++group) {
            I8 faces = facesOf(group);
            for (unsigned shaded = bits(faces >= first); shaded; shaded &= shaded - 1) {
                const int lane = __builtin_ctz(shaded);
                faces[lane] = withoutShadows(memory_.seen, faces[lane]);
            }
            store(unshaded_ + 8 * group, faces);
        }
        seen_ = unshaded_;
        forgetsShadows_ = true;
    }
    std::int32_t narrowFace(std::int32_t narrow) const
    {
        const std::int32_t face = memory_.seen.narrowFaces[narrow].face;
        return forgetsShadows_ ? withoutShadows(memory_.seen, face) : face;
    }

    void blendParts(const std::uint8_t (&pixels)[CellSize])
    {
        unsigned shared[CellSize];
        Vector<float> blended[CellSize][CellSize];
        for (int y = 0; y < CellSize; ++y) {
            shared[y] = pixels[y] & (cellFaces_.findShared(y) | lent_[y]);
            for (unsigned left = shared[y]; left; left &= left - 1)
                blended[y][__builtin_ctz(left)] = blendPixel(__builtin_ctz(left), y);
        }
        // Only now, since colours are looked up among those that were there before.
        for (int y = 0; y < CellSize; ++y) {
            for (unsigned left = shared[y]; left; left &= left - 1) {
                const int x = __builtin_ctz(left), first = (y * CellSize + x) * 4;
                _mm_store_ps(colorsOf(0, 0) + first, _mm_set1_ps(blended[y][x].x));
                _mm_store_ps(colorsOf(1, 0) + first, _mm_set1_ps(blended[y][x].y));
                _mm_store_ps(colorsOf(2, 0) + first, _mm_set1_ps(blended[y][x].z));
            }
        }
    }

    Vector<float> blendPixel(int x, int y) const
    {
        Vector<float> sum{};
        for (int i = 0; i < cellFaces_.count(); ++i) {
            const std::int32_t face = cellFaces_.number(i);
            if (const float part = cellFaces_.part(i, y)[x]; part > 0)
                sum = sum + findColor(y * CellSize + x,
                                      hasShadedSamples_ ? withoutShadows(memory_.seen, face) : face) *
                                part;
        }
        return sum;
    }

    // Where some of the first samples may show a narrow face that was only lent one.
    void findNarrow(std::int32_t narrow, std::uint8_t (&pixels)[CellSize])
    {
        std::memset(lent_, 0, sizeof lent_);
        for (; narrow; narrow = memory_.seen.narrowFaces[narrow].next)
            for (int y = 0; y < CellSize; ++y)
                lent_[y] |= memory_.seen.narrowFaces[narrow].pixels[y];
        for (int y = 0; y < CellSize; ++y)
            pixels[y] |= lent_[y];
    }
    // A bit for each sample of a group.
    unsigned findLent(int group) const
    {
        const unsigned pixels = lent_[group / GroupsAcross] >> group % GroupsAcross * 2;
        return (pixels & 1 ? 0x0F : 0) | (pixels & 2 ? 0xF0 : 0);
    }

    // In the order that decides where two are equally near.
    void findFaces(std::int32_t narrow)
    {
        constexpr std::int32_t Done = TileCells::Empty;
        I8 left[Groups];
        I8 covered{};
        for (int group = 0; group < Groups; ++group) {
            left[group] = facesOf(group);
            covered -= left[group] != std::int32_t{TileCells::Empty};
        }
        covered_ = 0;
        for (int lane = 0; lane < 8; ++lane)
            covered_ += covered[lane];
        count_ = 0;
        for (int first = 0; first < Groups; ++first) {
            while (const unsigned lanes = bits(left[first] != Done)) {
                const std::int32_t face = left[first][__builtin_ctz(lanes)];
                for (int group = first; group < Groups; ++group)
                    left[group] &= left[group] != face;
                addFace(face);
            }
        }
        // Some have found no sample to borrow.
        for (; narrow && count_ < MostFaces; narrow = memory_.seen.narrowFaces[narrow].next)
            if (const std::int32_t face = narrowFace(narrow); !isKnown(face))
                addFace(face);
    }

    bool isKnown(std::int32_t face) const
    {
        for (int i = 0; i < count_; ++i)
            if (faces_[i] == face)
                return true;
        return false;
    }

    void addFace(std::int32_t face)
    {
        int place = count_++;
        for (; place > 0 && comesFirst(memory_.seen, face, faces_[place - 1]); --place)
            faces_[place] = faces_[place - 1];
        faces_[place] = face;
    }

    // Among many faces some lie between all samples. Those beside them reach into their place: the farther
    // the fewer samples each has, so that on average shapes keep their size. In pixels, and measured on shops
    // and fine meshes.
    float findOverlap() const
    {
        return 0.03f + 0.17f * static_cast<float>(count_) / static_cast<float>(covered_);
    }

    // A face with only those of its edges that go through the cell.
    struct CellPlanes : FacePlanes {
        int edgeCount;
        std::int32_t shape;
        alignas(16) float reachC[4]; // not below zero in the middle of a group that lies inside in part
    };
    static CellPlanes takeEdges(const FaceRun& run, float left, float bottom, float overlap)
    {
        CellPlanes planes;
        planes.keyX = run.keyX;
        planes.keyY = run.keyY;
        planes.keyC = run.keyC;
        planes.edgeCount = 0;
        for (int i = 0; i < 4; ++i) {
            const float x = run.edgeX[i], y = run.edgeY[i], c = run.edgeC[i] + (abs(x) + abs(y)) * overlap;
            if (x * (left + HalfCell) + (y * (bottom + HalfCell) + c) >= (abs(x) + abs(y)) * CellReach)
                continue;
            planes.edgeX[planes.edgeCount] = x;
            planes.edgeY[planes.edgeCount] = y;
            planes.reachC[planes.edgeCount] = c + abs(x) * 1.01f + abs(y) * 0.51f;
            planes.edgeC[planes.edgeCount++] = c;
        }
        for (int i = planes.edgeCount; i < 4; ++i)
            planes.edgeX[i] = planes.edgeY[i] = planes.reachC[i] = 0;
        return planes;
    }

    // Whether a face may be seen in the two pixels around a place.
    static bool touches(const CellPlanes& face, float middleX, float middleY)
    {
        const __m128 x = _mm_mul_ps(_mm_load_ps(face.edgeX), _mm_set1_ps(middleX)),
                     y = _mm_mul_ps(_mm_load_ps(face.edgeY), _mm_set1_ps(middleY)),
                     isOutside = _mm_cmplt_ps(_mm_add_ps(x, _mm_add_ps(y, _mm_load_ps(face.reachC))),
                                              _mm_setzero_ps());
        return !_mm_movemask_ps(isOutside);
    }

    // Whether the samples of a pixel, with the nearest ones of its neighbours, show more than one face.
    bool isAtEdge(int pixel) const
    {
        constexpr int Row = CellSize * 4;
        const std::int32_t* const faces = seen_ + pixel * 4;
        const int column = pixel % CellSize, row = pixel / CellSize;
        const auto differ = [&](int a, int b) { return faces[a] != faces[0] || faces[b] != faces[0]; };
        return differ(1, 2) || differ(3, 3) || (column > 0 && differ(-3, -1)) ||
               (column < CellSize - 1 && differ(4, 6)) || (row > 0 && differ(2 - Row, 3 - Row)) ||
               (row < CellSize - 1 && differ(Row, Row + 1));
    }

    const FaceRun& runOf(std::int32_t face) const { return memory_.seen.runs[face]; }

    // The samples of two pixels, and for each of them the other three of its pixel.
    struct Neighbours {
        I8 faces[4];
        F8 colors[4][3];
    };
    template <class T>
    static void turn(T values, T (&turned)[4])
    {
        turned[0] = values;
        turned[1] = __builtin_shufflevector(values, values, 1, 2, 3, 0, 5, 6, 7, 4);
        turned[2] = __builtin_shufflevector(values, values, 2, 3, 0, 1, 6, 7, 4, 5);
        turned[3] = __builtin_shufflevector(values, values, 3, 0, 1, 2, 7, 4, 5, 6);
    }
    Neighbours findNeighbours(int group) const
    {
        Neighbours neighbours;
        turn(facesOf(group), neighbours.faces);
        for (int channel = 0; channel < 3; ++channel) {
            F8 turned[4];
            turn(load(colorsOf(channel, group)), turned);
            for (int i = 0; i < 4; ++i)
                neighbours.colors[i][channel] = turned[i];
        }
        return neighbours;
    }

    void smoothGroup(int group, I8 lanes, float left, float bottom, bool showsSeveral)
    {
        constexpr float Share = 1.0f / (1 + Refinement::Passes);
        const Neighbours neighbours = findNeighbours(group);
        const float middleX = left + static_cast<float>(group % GroupsAcross * 2 + 1),
                    middleY = bottom + static_cast<float>(group / GroupsAcross) + 0.5f;
        int near[MostFaces], count = 0;
        for (int i = 0; i < count_; ++i)
            if (touches(planes_[i], middleX, middleY))
                near[count++] = i;
        const auto findIn = [&](const SampleGrid& samples) {
            return findSeen(near, count, load(samples.x[group]) + left, load(samples.y[group]) + bottom);
        };
        Seen seen[Refinement::Passes];
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            seen[pass] = findIn(frame_.refinement.samples[pass]);
        if (showsSeveral)
            closeGaps(neighbours.faces[0], seen);
        F8 sums[3]{};
        const I8 areLent = lanesOf(findLent(group));
        if (bits(areLent))
            addColors(group, neighbours, findIn(frame_.samples).faces, sums);
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] = areLent ? sums[channel] : neighbours.colors[0][channel];
        for (const Seen& more : seen)
            addColors(group, neighbours, more.faces, sums);
        for (int channel = 0; channel < 3; ++channel)
            store(memory_.sums[channel].data() + (firstGroup_ + group) * 8,
                  lanes ? sums[channel] * Share : neighbours.colors[0][channel]);
    }

    // What a sample shows: a face, and its shape.
    struct Seen {
        I8 faces, shapes;
    };

    // A shape that has more of a pixel than any edge would leave it is only seen through a gap between the
    // faces of another one. There the samples show what the first ones do.
    void closeGaps(I8 faces, Seen (&seen)[Refinement::Passes]) const
    {
        I8 shapes;
        for (int lane = 0; lane < 8; ++lane)
            shapes[lane] = shapeOf(memory_.seen, faces[lane]);
        I8 first[4], more[Refinement::Passes][4];
        turn(shapes, first);
        for (int pass = 0; pass < Refinement::Passes; ++pass)
            turn(seen[pass].shapes, more[pass]);
        const auto count = [](I8 shape, const I8(&others)[4]) {
            return -((others[0] == shape) + (others[1] == shape) + (others[2] == shape) +
                     (others[3] == shape));
        };
        for (Seen& own : seen) {
            const I8 ofFirst = count(own.shapes, first);
            I8 ofAll = ofFirst;
            for (const I8(&others)[4] : more)
                ofAll += count(own.shapes, others);
            own.faces = ofAll > mostOpen(ofFirst) ? allInts(None) : own.faces;
        }
    }

    // Which of some faces.
    Seen findSeen(const int* faces, int count, F8 x, F8 y) const
    {
        const FrameView& view = frame_.view;
        const bool seesBackground = covered_ < Groups * 8;
        Seen seen{allInts(seesBackground ? std::int32_t{TileCells::Empty} : None),
                  allInts(seesBackground ? 0 : None)};
        F8 nearest = all(view.farthestKey);
        for (int i = 0; i < count; ++i) {
            const CellPlanes& face = planes_[faces[i]];
            const F8 key = keyAt(face, x, y);
            I8 wins = (key > nearest + toleranceOf(view, nearest)) & (key < view.nearestKey);
            for (int edge = 0; edge < face.edgeCount; ++edge)
                wins &= face.edgeX[edge] * x + (face.edgeY[edge] * y + face.edgeC[edge]) >= 0.0f;
            nearest = wins ? key : nearest;
            seen.faces = wins ? allInts(faces_[faces[i]]) : seen.faces;
            seen.shapes = wins ? allInts(face.shape) : seen.shapes;
        }
        return seen;
    }

    void addColors(int group, const Neighbours& neighbours, I8 seen, F8 (&sums)[3]) const
    {
        I8 isOpen = seen != None;
        F8 color[3]{neighbours.colors[0][0], neighbours.colors[0][1], neighbours.colors[0][2]};
        for (int i = 0; i < 4; ++i) {
            const I8 isFound = isOpen & (seen == neighbours.faces[i]);
            for (int channel = 0; channel < 3; ++channel)
                color[channel] = isFound ? neighbours.colors[i][channel] : color[channel];
            isOpen &= ~isFound;
        }
        for (unsigned left = bits(isOpen); left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            const Vector<float> other = findColor(group * 2 + lane / 4, seen[lane]);
            color[0][lane] = other.x;
            color[1][lane] = other.y;
            color[2][lane] = other.z;
        }
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] += color[channel];
    }

    // What the face looks like in a pixel or beside it, or anywhere in the cell. A narrow one that has found
    // no sample to borrow looks like the others of its shape, or like what the pixel shows.
    Vector<float> findColor(int pixel, std::int32_t face) const
    {
        Vector<float> color{};
        if (findNearest(pixel, color, [face](std::int32_t other) { return other == face; }))
            return color;
        const std::int32_t shape = shapeOf(memory_.seen, face);
        const auto isOfShape = [&](std::int32_t other) { return shapeOf(memory_.seen, other) == shape; };
        if (!findNearest(pixel, color, isOfShape))
            findColorIn(pixel, color, [](std::int32_t) { return true; });
        return color;
    }

    template <class IsWanted>
    bool findNearest(int pixel, Vector<float>& color, const IsWanted& isWanted) const
    {
        const int column = pixel % CellSize, row = pixel / CellSize;
        constexpr int Ways[][2] = {{0, 0}, {1, 0},  {-1, 0}, {0, 1},  {0, -1},
                                   {1, 1}, {-1, 1}, {1, -1}, {-1, -1}};
        for (const auto& way : Ways) {
            const int x = column + way[0], y = row + way[1];
            if (x >= 0 && x < CellSize && y >= 0 && y < CellSize &&
                findColorIn(y * CellSize + x, color, isWanted))
                return true;
        }
        for (int other = 0; other < CellSize * CellSize; ++other)
            if (findColorIn(other, color, isWanted))
                return true;
        return false;
    }

    // The mean of the samples that show a face that is wanted.
    template <class IsWanted>
    bool findColorIn(int pixel, Vector<float>& color, const IsWanted& isWanted) const
    {
        const std::int32_t* const faces = seen_ + pixel * 4;
        Vector<float> sum{};
        int count = 0;
        for (int i = 0; i < 4; ++i) {
            if (!isWanted(faces[i]))
                continue;
            const auto channel = [&](int number) { return colorsOf(number, 0)[pixel * 4 + i]; };
            sum = sum + Vector<float>{channel(0), channel(1), channel(2)};
            ++count;
        }
        if (count > 0)
            color = sum * (1 / static_cast<float>(count));
        return count > 0;
    }

    const FrameData& frame_;
    ColorMemory& memory_;
    CellFaces cellFaces_;
    int firstGroup_ = 0;
    const std::int32_t* seen_ = nullptr; // the face of each sample of the cell
    alignas(32) std::int32_t unshaded_[MostFaces];
    bool forgetsShadows_ = false;
    bool hasShadedSamples_ = false; // see TileCells
    std::int32_t faces_[MostFaces];
    CellPlanes planes_[MostFaces];
    int count_ = 0, covered_ = 0; // faces, and samples that show one
    std::uint8_t lent_[CellSize];
};

} // namespace qorin::QORIN_LEVEL
