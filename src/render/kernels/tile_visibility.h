// Finds out which face is seen at each sample of a tile. Shapes come in from the nearest to the farthest, so
// most are turned away by a look at the cells that they touch, before any of their faces exist.
//
// A cell that one face covers needs no samples. Where several are seen, SharedCells keep a set of samples for
// each of them, and MixedCells a face for each sample.
#pragma once

#include "render/kernels/mixed_cells.h"
#include "render/kernels/shared_cells.h"
#include "render/kernels/tile_faces.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class TileVisibility {
public:
    // Pixels may get more samples later, and narrow faces that only these show must not be lost; null without
    // any.
    TileVisibility(const FrameView& view, const SampleGrid& samples, const SampleGrid* moreSamples,
                   TileMemory& memory, const TilePlace& tile)
        : view_(view),
          samples_(samples),
          memory_(memory),
          faces_(view, samples, moreSamples, memory, tile),
          mixed_(view, samples, memory),
          shared_(view, samples, moreSamples, memory)
    {
    }

    // Nothing is seen yet, and what was known of another tile is forgotten.
    void begin()
    {
        memory_.seen.runs.makeRoom(1);
        memory_.seen.runs.count = 1;
        memory_.seen.firstRuns.count = 0;
        memory_.seen.firstRuns.makeRoom(1);
        memory_.seen.firstRuns[0] = 1;
        memory_.seen.shapeCount = 0;
        memory_.seen.shadows.areKnown = false;
        memory_.seen.shadows.ownShapeCount = ~0u;
        memory_.layers.makeRoom(1);
        memory_.layers.count = 1;
        memory_.seen.narrowFaces.makeRoom(1);
        memory_.seen.narrowFaces.count = 1;
        for (int row = 0; row < CellsAcross; ++row) {
            store(memory_.seen.cells.layer[row], allInts(0));
            store(memory_.seen.cells.narrow[row], allInts(0));
            store(memory_.visibility.farthest[row], all(view_.farthestKey));
            store(memory_.visibility.nearest[row], all(view_.farthestKey));
            store(memory_.seen.cells.face[row], allInts(TileCells::Empty));
            memory_.visibility.isStale[row] = 0;
            std::memset(memory_.seen.cells.entries[row], 0, sizeof memory_.seen.cells.entries[row]);
        }
    }

    // Nothing is seen in these cells of a row, and their samples keep the colours that they have.
    void leaveOut(int row, unsigned cells)
    {
        leavesOut_ |= cells != 0;
        for (; cells; cells &= cells - 1) {
            const int column = __builtin_ctz(cells);
            memory_.visibility.farthest[row][column] = memory_.visibility.nearest[row][column] = LeftOut;
        }
    }

    // Whether nothing is seen any more that is not nearer than this.
    bool hidesAll(float key)
    {
        F8 farthest = upToDateFarthest(0);
        for (int row = 1; row < CellsAcross; ++row)
            farthest = min(farthest, upToDateFarthest(row));
        return !bits(all(key + toleranceOf(view_, key)) >= farthest);
    }

    void enterShape(const PlacedShape& shape, float nearestKey, const TileRect& rect)
    {
        if (isHidden(rect, nearestKey))
            return;
        faces_.place(shape);
        memory_.seen.firstRuns.makeRoom(2);
        ++memory_.seen.shapeCount;
        const MeshCluster* const clusters = shape.mesh->clusters + shape.firstCluster;
        for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
            if (shape.clusterCount == 1 || mayBeSeen(shape, clusters[i]))
                enterCluster(shape, clusters[i]);
        memory_.seen.firstRuns[++memory_.seen.firstRuns.count] = memory_.seen.runs.count;
    }

    // For those who colour the samples of a cell one by one. Nothing can be entered any more.
    void openForColors(int row, int column)
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        if (face >= 0)
            return mixed_.tellSamples(row, column);
        if constexpr (HasShares) {
            if (face == TileCells::Shared)
                mixed_.openAtEnd(row, column);
            if (memory_.seen.cells.narrow[row][column] && !memory_.seen.cells.layer[row][column])
                mixed_.lendSamples(row, column);
        }
    }
    void openAll()
    {
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                openForColors(row, column);
    }

private:
    static constexpr bool HasShares = Groups == SampleGrid::RefinedGroups;
    static constexpr float LeftOut = 3e38f; // a key nearer than any

    static I8 columns(int first, int last)
    {
        constexpr I8 Numbers{0, 1, 2, 3, 4, 5, 6, 7};
        return (Numbers >= first) & (Numbers <= last);
    }

    bool isHidden(const TileRect& rect, float nearestKey)
    {
        const I8 touched = columns(rect.left / CellSize, rect.right / CellSize);
        const F8 nearest = all(nearestKey + toleranceOf(view_, nearestKey));
        for (int row = rect.bottom / CellSize; row <= rect.top / CellSize; ++row)
            if (bits(touched & (nearest >= load(memory_.visibility.farthest[row]))) &&
                bits(touched & (nearest >= upToDateFarthest(row))))
                return false;
        return true;
    }

    // Entering a face in a cell leaves its farthest key as it was. Only when that decides something is it
    // looked for.
    F8 upToDateFarthest(int row)
    {
        for (unsigned stale = memory_.visibility.isStale[row]; stale; stale &= stale - 1)
            findFarthest(row, __builtin_ctz(stale));
        return load(memory_.visibility.farthest[row]);
    }
    bool isStale(int row, int column) const { return memory_.visibility.isStale[row] >> column & 1; }
    float findFarthest(int row, int column)
    {
        const bool isShared = memory_.seen.cells.face[row][column] == TileCells::Shared;
        memory_.visibility.isStale[row] =
            static_cast<std::uint8_t>(memory_.visibility.isStale[row] & ~(1u << column));
        return memory_.visibility.farthest[row][column] =
                   isShared ? shared_.findFarthest(row, column) : mixed_.findFarthest(row, column);
    }

    // A part of a small mesh. Those of large ones were placed by themselves.
    bool mayBeSeen(const PlacedShape& shape, const MeshCluster& cluster)
    {
        if (!shape.isTwoSided && looksAway(shape, cluster))
            return false;
        TileRect rect;
        float nearestKey;
        return shape.reachesNear ||
               (faces_.findBox(cluster.box, rect, nearestKey) && !isHidden(rect, nearestKey));
    }

    void enterCluster(const PlacedShape& shape, const MeshCluster& cluster)
    {
        memory_.seen.runs.makeRoom(cluster.faceCount);
        int count = faces_.select(cluster);
        // The parts of large meshes came in by themselves, the nearest first: few of their faces are hidden,
        // unless cells are left out.
        if (shape.clusterCount > 1 || leavesOut_)
            count = leaveOutHidden(count);
        for (int first = 0; first < count; first += 8)
            faces_.describe(cluster, first, count - first < 8 ? count - first : 8,
                            [&](const FaceRun& run, const TileRect& rect) { return enter(run, rect); });
    }

    // A small face lies in one cell or in a few, and is often hidden there. To see that costs less than its
    // planes do.
    int leaveOutHidden(int count)
    {
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const FaceCandidate candidate = memory_.visibility.candidates[i];
            const TileRect rect = TileFaces::rectOf(candidate);
            const int bottom = rect.bottom / CellSize, top = rect.top / CellSize, left = rect.left / CellSize,
                      right = rect.right / CellSize;
            const float limit = candidate.highestKey + toleranceOf(view_, candidate.highestKey);
            const auto isHidden = [&](int row, int column) -> unsigned {
                return !(limit >= memory_.visibility.farthest[row][column]);
            };
            const unsigned hasOnlyCorners = top - bottom <= 1 && right - left <= 1;
            memory_.visibility.candidates[kept] = candidate;
            kept += !(hasOnlyCorners & isHidden(bottom, left) & isHidden(bottom, right) &
                      isHidden(top, left) & isHidden(top, right));
        }
        return kept;
    }

    // Answers whether the face is seen anywhere, as far as one knows by now.
    bool enter(const FaceRun& run, const TileRect& rect)
    {
        const auto number = static_cast<std::int32_t>(memory_.seen.runs.count);
        // A face that touches few pixels, or covers no cell, need not ask how it lies in them.
        const bool hasFewPixels =
            Groups == SampleGrid::PlainGroups && (run.isSmall || rect.right - rect.left + 1 < CellSize);
        return hasFewPixels && !run.shape->isTransparent ? enterRows(run, number, rect)
                                                         : enterFace(run, number, rect);
    }

    // With one sample a pixel, to find where a face begins and ends in the eight rows of a cell takes less
    // than to ask all of its edges at each pixel.
    bool enterRows(const FaceRun& run, std::int32_t number, const TileRect& rect)
    {
        const bool isTriangle = run.edgeX[3] == 0 && run.edgeY[3] == 0;
        return isTriangle ? enterRows<3>(run, number, rect) : enterRows<4>(run, number, rect);
    }
    template <int EdgeCount>
    bool enterRows(const FaceRun& run, std::int32_t number, const TileRect& rect)
    {
        const float limit = run.highestKey + toleranceOf(view_, run.highestKey);
        bool isSeen = false;
        for (int row = rect.bottom / CellSize; row <= rect.top / CellSize; ++row) {
            const F8 y = LaneNumbers + (placeCell(row, 0).y + 0.5f);
            F8 first = all(-TileSize), last = all(TileSize);
            for (int i = 0; i < EdgeCount; ++i) {
                const float edgeX = run.edgeX[i] + 0.0f; // never -0
                // What is no number comes from an edge along a row of samples, and changes nothing.
                const F8 x = (run.edgeY[i] * y + run.edgeC[i]) * (-1 / edgeX);
                const I8 isLeft = allInts(edgeX >= 0 ? -1 : 0);
                first = max(isLeft ? x : first, first);
                last = min(isLeft ? last : x, last);
            }
            const FaceRows rows(first, last, run.keyY * y + run.keyC);
            for (int column = rect.left / CellSize; column <= rect.right / CellSize; ++column)
                if (limit >= memory_.visibility.farthest[row][column])
                    isSeen |= enterSamples(run, number, partOf(row, column, rect, run.highestKey), rows);
        }
        return isSeen;
    }

    using FaceSides = SampleSets<1>::Side[4];

    bool enterFace(const FaceRun& run, std::int32_t number, const TileRect& rect)
    {
        FaceSides sides;
        if constexpr (HasShares)
            for (int i = 0; i < 4; ++i)
                sides[i] = shared_.sets().makeSide(run.edgeX[i], run.edgeY[i], run.edgeC[i]);
        const int left = rect.left / CellSize, right = rect.right / CellSize;
        bool isSeen = false;
        for (int row = rect.bottom / CellSize; row <= rect.top / CellSize; ++row) {
            if (right - left > 1) {
                isSeen |= enterRow(run, number, rect, row, sides);
                continue;
            }
            for (int column = left; column <= right; ++column)
                isSeen |= enterCell(run, number, rect, row, column, fitInto(run, row, column), sides);
        }
        return isSeen;
    }

    // How a face lies in a cell that it touches.
    struct CellFit {
        float lowest, highest; // of its keys there
        bool isOutside;
        unsigned edges; // that go through the cell, a bit for each
    };

    // All cells of a row at once.
    bool enterRow(const FaceRun& run, std::int32_t number, const TileRect& rect, int row,
                  const FaceSides& sides)
    {
        const F8 middleX = LaneNumbers * float{CellSize} + (HalfCell - HalfTile);
        const float middleY = static_cast<float>(row * CellSize) + (HalfCell - HalfTile),
                    keyReach = (abs(run.keyX) + abs(run.keyY)) * CellReach;
        I8 cells = columns(rect.left / CellSize, rect.right / CellSize);
        unsigned crossed[4];
        for (int i = 0; i < 4; ++i) {
            const F8 edge = run.edgeX[i] * middleX + (run.edgeY[i] * middleY + run.edgeC[i]);
            const float reach = (abs(run.edgeX[i]) + abs(run.edgeY[i])) * CellReach;
            cells &= edge >= -reach;
            crossed[i] = ~bits(edge >= reach);
        }
        const F8 key = run.keyX * middleX + (run.keyY * middleY + run.keyC);
        const F8 highest = key + keyReach, lowest = key - keyReach;
        cells &= highest + toleranceOf(view_, highest) >= load(memory_.visibility.farthest[row]);
        bool isSeen = false;
        for (unsigned left = bits(cells); left; left &= left - 1) {
            const int column = __builtin_ctz(left);
            unsigned edges = 0;
            for (int i = 0; i < 4; ++i)
                edges |= (crossed[i] >> column & 1) << i;
            isSeen |= enterCell(run, number, rect, row, column,
                                {lowest[column], highest[column], false, edges}, sides);
        }
        return isSeen;
    }

    // One cell, but all edges at once.
    static CellFit fitInto(const FaceRun& run, int row, int column)
    {
        const auto times = [](__m128 values, float factor) {
            return _mm_mul_ps(values, _mm_set1_ps(factor));
        };
        const auto sizeOf = [](__m128 values) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), values); };
        const CellPlace place = placeCell(row, column);
        const float middleX = place.x + HalfCell, middleY = place.y + HalfCell;
        const __m128 x = _mm_load_ps(run.edgeX), y = _mm_load_ps(run.edgeY),
                     distances =
                         _mm_add_ps(times(x, middleX), _mm_add_ps(times(y, middleY), _mm_load_ps(run.edgeC))),
                     reach = times(_mm_add_ps(sizeOf(x), sizeOf(y)), CellReach);
        const float key = run.keyX * middleX + (run.keyY * middleY + run.keyC),
                    keyReach = (abs(run.keyX) + abs(run.keyY)) * CellReach;
        const int beyond = _mm_movemask_ps(_mm_cmplt_ps(_mm_add_ps(distances, reach), _mm_setzero_ps())),
                  within = _mm_movemask_ps(_mm_cmpge_ps(distances, reach));
        return {key - keyReach, key + keyReach, beyond != 0, static_cast<unsigned>(~within & 0xF)};
    }

    bool enterCell(const FaceRun& run, std::int32_t number, const TileRect& rect, int row, int column,
                   const CellFit& fit, const FaceSides& sides)
    {
        const float limit = fit.highest + toleranceOf(view_, fit.highest);
        if (fit.isOutside || !(limit >= memory_.visibility.farthest[row][column]))
            return false;
        if (run.shape->isTransparent)
            return enterLayer(run, number, row, column);
        // A cell that lies before the near plane in part has to look at its samples. The plane of a face that
        // is seen from its edge may run there, but not the face.
        const bool isCut = !(min(fit.highest, run.highestKey) < view_.nearestKey),
                   isWhole = !fit.edges && !isCut,
                   isShared = HasShares && !isCut && shared_.accept(row, column);
        if (isWhole && enterWholeCell(number, row, column, fit.lowest, fit.highest))
            return true;
        // What covers a cell is mostly behind all that is in it, and to ask a shared cell costs little.
        if ((isWhole || isShared) && isStale(row, column) && !(limit >= findFarthest(row, column)))
            return false;
        const CellPart part = partOf(row, column, rect, fit.highest);
        if (!isShared)
            return enterSamples(run, number, part, fit.edges) ||
                   (HasShares && !isCut && enterNarrow(run, number, part, fit.edges));
        I8 samples = allInts(-1);
        for (unsigned left = fit.edges; left; left &= left - 1)
            shared_.sets().cut(sides[__builtin_ctz(left)], placeCell(row, column), &samples);
        if (!isAny(samples))
            return enterNarrow(run, number, part, fit.edges);
        if (shared_.isFull(run, row, column))
            return enterSamples(run, number, part, fit.edges);
        if (!shared_.enter(run, number, row, column, samples))
            return false;
        markChanged(row, column, fit.highest);
        return true;
    }

    // A face that has none of the samples, but may have some of those that come later.
    bool enterNarrow(const FaceRun& run, std::int32_t number, const CellPart& cell, unsigned edges)
    {
        if (!run.isNarrow)
            return false;
        const I8 pixels = shared_.findMorePixels(run, cell.row, cell.column, edges);
        if (!isAny(pixels))
            return false;
        TileCells& cells = memory_.seen.cells;
        if (cells.face[cell.row][cell.column] != TileCells::Mixed)
            shared_.open(cell.row, cell.column);
        memory_.seen.narrowFaces.makeRoom(1);
        NarrowFace& face = memory_.seen.narrowFaces[memory_.seen.narrowFaces.count];
        face.next = cells.narrow[cell.row][cell.column];
        face.face = number;
        for (int y = 0; y < CellSize; ++y)
            face.pixels[y] = static_cast<std::uint8_t>(pixels[y]);
        cells.narrow[cell.row][cell.column] = static_cast<std::int32_t>(memory_.seen.narrowFaces.count++);
        markChanged(cell.row, cell.column, cell.highest);
        return true;
    }

    // Where a face covers a cell and lies before all that was in it.
    bool enterWholeCell(std::int32_t number, int row, int column, float lowest, float highest)
    {
        TileCells& cells = memory_.seen.cells;
        float& nearest = memory_.visibility.nearest[row][column];
        if (!(lowest > nearest + toleranceOf(view_, nearest)))
            return false;
        cells.face[row][column] = number;
        cells.narrow[row][column] = 0;
        memory_.visibility.farthest[row][column] = lowest;
        nearest = highest;
        memory_.visibility.isStale[row] =
            static_cast<std::uint8_t>(memory_.visibility.isStale[row] & ~(1u << column));
        return true;
    }

    static CellPart partOf(int row, int column, const TileRect& rect, float highest)
    {
        const int left = column * CellSize, bottom = row * CellSize;
        const auto inside = [](int place) { return place < 0 ? 0 : place < CellSize ? place : CellSize - 1; };
        return {row,
                column,
                {inside(rect.left - left), inside(rect.bottom - bottom), inside(rect.right - left),
                 inside(rect.top - bottom)},
                highest};
    }

    // `where` in the cell the face may be seen: the edges that go through it, or the parts of its rows.
    template <class Where>
    bool enterSamples(const FaceRun& run, std::int32_t number, const CellPart& cell, const Where& where)
    {
        mixed_.open(cell.row, cell.column);
        if (!mixed_.enter(run, number, cell, where))
            return false;
        markChanged(cell.row, cell.column, cell.highest);
        return true;
    }

    void markChanged(int row, int column, float highest)
    {
        float& nearest = memory_.visibility.nearest[row][column];
        nearest = max(highest, nearest);
        memory_.visibility.isStale[row] =
            static_cast<std::uint8_t>(memory_.visibility.isStale[row] | 1u << column);
    }

    void spreadShares(int row, int column)
    {
        if (memory_.seen.cells.face[row][column] == TileCells::Shared)
            mixed_.open(row, column);
    }

    // What is transparent hides nothing. It lies over the samples that it covers.
    bool enterLayer(const FaceRun& run, std::int32_t number, int row, int column)
    {
        spreadShares(row, column);
        const CellPlace place = placeCell(row, column);
        memory_.layers.makeRoom(1);
        SampleLayer& layer = memory_.layers[memory_.layers.count];
        unsigned any = 0;
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            const F8 key = keyAt(run, x, y);
            const I8 inside = areInside(run, x, y) & (key < view_.nearestKey);
            layer.samples[group] =
                static_cast<std::uint8_t>(bits(mixed_.findBefore(number, key, inside, row, column, group)));
            any |= layer.samples[group];
        }
        if (!any)
            return false;
        layer.face = number;
        layer.next = memory_.seen.cells.layer[row][column];
        memory_.seen.cells.layer[row][column] = static_cast<std::int32_t>(memory_.layers.count++);
        return true;
    }

    // A sample on the edge between two faces belongs to one of them, or glass would have dark lines there.
    static I8 areInside(const FaceRun& run, F8 x, F8 y)
    {
        I8 inside = allInts(-1);
        for (int i = 0; i < 4; ++i) {
            const float edgeX = run.edgeX[i], edgeY = run.edgeY[i];
            const F8 distance = edgeX * x + (edgeY * y + run.edgeC[i]);
            inside &= edgeX > 0 || (edgeX == 0 && edgeY >= 0) ? distance >= 0.0f : distance > 0.0f;
        }
        return inside;
    }

    const FrameView& view_;
    const SampleGrid& samples_;
    TileMemory& memory_;
    TileFaces faces_;
    MixedCells<Groups> mixed_;
    SharedCells shared_;
    bool leavesOut_ = false;
};

} // namespace qorin::QORIN_LEVEL
