// Finds out which face is seen at each sample of a tile. Shapes come in from the nearest to the farthest, so
// most are turned away by a look at the cells that they touch, before any of their faces exist.
#pragma once

#include "render/kernels/lanes.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

// The pixels of a tile that something touches, from its lower left corner, both ends included.
struct TileRect {
    int left, bottom, right, top;
};

template <class T>
void makeRoom(TileArray<T>& array, std::uint32_t more)
{
    if (array.count + more > array.capacity)
        growMemory(array, more);
}

template <int Groups>
class TileVisibility {
public:
    // `middleX` and `middleY` are where the middle of the tile lies in the picture.
    TileVisibility(const FrameView& view, const SampleGrid& samples, TileMemory& memory, float middleX,
                   float middleY)
        : view_(view),
          samples_(samples),
          memory_(memory),
          middleX_(middleX),
          middleY_(middleY)
    {
        makeRoom(memory.runs, 1);
        memory.runs.count = 1;
        memory.shapeCount = 0;
        makeRoom(memory.layers, 1);
        memory.layers.count = 1;
        for (int row = 0; row < CellsAcross; ++row) {
            store(memory.cells.layer[row], allInts(0));
            store(memory.cells.farthest[row], all(view.farthestKey));
            store(memory.cells.nearest[row], all(view.farthestKey));
            store(memory.cells.face[row], allInts(TileCells::Empty));
            memory.cells.isStale[row] = 0;
        }
    }

    // Nothing is seen in these cells of a row, and their samples keep the colours that they have.
    void leaveOut(int row, unsigned cells)
    {
        for (; cells; cells &= cells - 1) {
            const int column = __builtin_ctz(cells);
            memory_.cells.farthest[row][column] = memory_.cells.nearest[row][column] = LeftOut;
        }
    }
    bool isLeftOut(int row, int column) const { return memory_.cells.farthest[row][column] == LeftOut; }

    void enterShape(const PlacedShape& shape, float nearestKey, const TileRect& rect)
    {
        const CellRange range{rect.left / CellSize, rect.bottom / CellSize, rect.right / CellSize,
                              rect.top / CellSize};
        if (isHidden(range, nearestKey))
            return;
        placeInTile(shape);
        ++memory_.shapeCount;
        const MeshCluster* const clusters = shape.mesh->clusters + shape.firstCluster;
        for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
            enterCluster(shape, clusters[i]);
    }

    // The key of a face at eight places.
    static F8 keyAt(const FaceRun& run, F8 x, F8 y) { return run.keyX * x + (run.keyY * y + run.keyC); }

    // The lower left corner of a cell.
    struct CellPlace {
        float x, y;
    };
    static CellPlace placeOf(int row, int column)
    {
        constexpr float HalfTile = TileSize / 2;
        return {static_cast<float>(column * CellSize) - HalfTile,
                static_cast<float>(row * CellSize) - HalfTile};
    }

    // Of what is seen in a cell and not transparent.
    F8 opaqueKeys(int row, int column, int group) const
    {
        const std::int32_t face = memory_.cells.face[row][column];
        if (face == TileCells::Mixed)
            return load(keysOf(row, column) + 8 * group);
        if (face == TileCells::Empty)
            return all(view_.farthestKey);
        const CellPlace place = placeOf(row, column);
        return keyAt(memory_.runs.items[face], load(samples_.x[group]) + place.x,
                     load(samples_.y[group]) + place.y);
    }
    I8 opaqueFaces(int row, int column, int group) const
    {
        const std::int32_t face = memory_.cells.face[row][column];
        return face == TileCells::Mixed ? load(facesOf(row, column) + 8 * group) : allInts(face);
    }

private:
    static constexpr float LeftOut = 3e38f; // a key nearer than any

    struct CellRange {
        int left, bottom, right, top;
    };

    float toleranceOf(float key) const
    {
        return (key < 0 ? -key : key) * view_.keyTolerance + view_.keySlack;
    }
    F8 toleranceOf(F8 key) const { return abs(key) * view_.keyTolerance + view_.keySlack; }

    static float* rowOf(float (&cells)[CellsAcross][CellsAcross], int row) { return cells[row]; }

    static I8 columns(int first, int last)
    {
        constexpr I8 Numbers{0, 1, 2, 3, 4, 5, 6, 7};
        return (Numbers >= first) & (Numbers <= last);
    }

    bool isHidden(const CellRange& range, float nearestKey)
    {
        const I8 touched = columns(range.left, range.right);
        const F8 nearest = all(nearestKey + toleranceOf(nearestKey));
        for (int row = range.bottom; row <= range.top; ++row)
            if (bits(touched & (nearest >= load(memory_.cells.farthest[row]))) &&
                bits(touched & (nearest >= upToDateFarthest(row))))
                return false;
        return true;
    }

    // Entering a face in a cell leaves its farthest key as it was. Only when that decides something is it
    // looked for.
    F8 upToDateFarthest(int row)
    {
        for (unsigned stale = memory_.cells.isStale[row]; stale; stale &= stale - 1) {
            const int column = __builtin_ctz(stale);
            const float* const keys = keysOf(row, column);
            F8 farthest = load(keys);
            for (int group = 1; group < Groups; ++group)
                farthest = min(farthest, load(keys + 8 * group));
            memory_.cells.farthest[row][column] = smallest(farthest);
        }
        memory_.cells.isStale[row] = 0;
        return load(memory_.cells.farthest[row]);
    }

    float* keysOf(int row, int column) const
    {
        return memory_.keys + (row * CellsAcross + column) * Groups * 8;
    }
    std::int32_t* facesOf(int row, int column) const
    {
        return memory_.faces + (row * CellsAcross + column) * Groups * 8;
    }

    // The shape's matrix, seen from the middle of the tile.
    void placeInTile(const PlacedShape& shape)
    {
        const auto place = [&](const float(&row)[3], float w, float(&placed)[4]) {
            placed[0] = row[0] - middleX_ * w;
            placed[1] = row[1] - middleY_ * w;
            placed[2] = w;
            placed[3] = row[2];
        };
        for (int axis = 0; axis < 3; ++axis)
            place(shape.axes[axis], view_.isParallel ? 0 : shape.axes[axis][2], axes_[axis]);
        place(shape.origin, view_.isParallel ? 1 : shape.origin[2], origin_);
    }

    void enterCluster(const PlacedShape& shape, const MeshCluster& cluster)
    {
        placePoints(*shape.mesh, cluster);
        makeRoom(memory_.runs, cluster.faceCount);
        for (std::uint32_t face = 0; face < cluster.faceCount; face += 8)
            enterFaces(shape, cluster.firstFace + face);
    }

    void placePoints(const MeshArrays& mesh, const MeshCluster& cluster)
    {
        for (std::uint32_t i = 0; i < cluster.pointCount; i += 8) {
            const F8 x = load(mesh.x + cluster.firstPoint + i), y = load(mesh.y + cluster.firstPoint + i),
                     z = load(mesh.z + cluster.firstPoint + i);
            float* const to[4]{memory_.x, memory_.y, memory_.w, memory_.z};
            for (int part = 0; part < 4; ++part)
                store(to[part] + i,
                      x * axes_[0][part] + (y * axes_[1][part] + (z * axes_[2][part] + origin_[part])));
        }
    }

    struct Corner {
        F8 x, y, w, z;
    };

    // Eight faces at once, up to the few that are seen.
    void enterFaces(const PlacedShape& shape, std::uint32_t firstFace)
    {
        Corner corners[4];
        for (int i = 0; i < 4; ++i) {
            const I8 points = loadShorts(shape.mesh->corners[i] + firstFace);
            corners[i] = {gather(memory_.x, points), gather(memory_.y, points), gather(memory_.w, points),
                          gather(memory_.z, points)};
        }
        const auto [a, b, c, d] = corners;

        // The plane through the corners: normal * (x, y, z) = distance.
        const Corner ac{c.x - a.x, c.y - a.y, {}, c.z - a.z}, bd{d.x - b.x, d.y - b.y, {}, d.z - b.z};
        const F8 normalX = ac.y * bd.z - ac.z * bd.y, normalY = ac.z * bd.x - ac.x * bd.z,
                 normalZ = ac.x * bd.y - ac.y * bd.x;
        const F8 distance = normalX * a.x + normalY * a.y + normalZ * a.z;
        // Its sign tells which side of the face is seen.
        const F8 side = view_.isParallel ? normalZ : distance;
        const I8 looksHere = shape.isMirrored ? side < 0.0f : side > 0.0f;
        I8 seen = (shape.isTwoSided ? side != 0.0f : looksHere) & ~areBeyondTile(corners);
        if (!bits(seen))
            return;

        constexpr float HalfTile = TileSize / 2;
        const F8 inverse = 1.0f / side;
        const F8 keyX = normalX * inverse, keyY = normalY * inverse,
                 keyC = (view_.isParallel ? -distance : normalZ) * inverse;
        F8 edges[3][4];
        const F8 sign = side > 0.0f ? all(1) : all(-1);
        for (int i = 0; i < 4; ++i) {
            const Corner &from = corners[i], &to = corners[(i + 1) & 3];
            edges[0][i] = (from.y * to.w - from.w * to.y) * sign;
            edges[1][i] = (from.w * to.x - from.x * to.w) * sign;
            edges[2][i] = (from.x * to.y - from.y * to.x) * sign;
        }

        CellRange ranges[8];
        findCells(corners, shape.reachesNear, HalfTile, ranges);
        for (unsigned left = bits(seen); left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            const CellRange& range = ranges[lane];
            if (range.left > range.right || range.bottom > range.top)
                continue;
            FaceRun& run = memory_.runs.items[memory_.runs.count];
            for (int i = 0; i < 4; ++i) {
                run.edgeX[i] = edges[0][i][lane];
                run.edgeY[i] = edges[1][i][lane];
                run.edgeC[i] = edges[2][i][lane];
            }
            run.keyX = keyX[lane];
            run.keyY = keyY[lane];
            run.keyC = keyC[lane];
            run.face = firstFace + static_cast<std::uint32_t>(lane);
            run.shape = &shape;
            run.shapeNumber = memory_.shapeCount - 1;
            run.colour = 0;
            run.isBack = !looksHere[lane];
            if (enterFace(run, static_cast<std::int32_t>(memory_.runs.count), range))
                ++memory_.runs.count;
        }
    }

    static I8 areBeyondTile(const Corner (&corners)[4])
    {
        constexpr float HalfTile = TileSize / 2;
        I8 left = allInts(-1), right = left, below = left, above = left;
        for (const Corner& corner : corners) {
            const F8 half = corner.w * HalfTile;
            left &= corner.x < -half;
            right &= corner.x > half;
            below &= corner.y < -half;
            above &= corner.y > half;
        }
        return left | right | below | above;
    }

    // The cells that the faces may touch. One that reaches behind the eye may touch any.
    static void findCells(const Corner (&corners)[4], bool reachesNear, float halfTile,
                          CellRange (&ranges)[8])
    {
        if (reachesNear) {
            for (CellRange& range : ranges)
                range = {0, 0, CellsAcross - 1, CellsAcross - 1};
            return;
        }
        F8 left = all(1e9f), bottom = left, right = all(-1e9f), top = right;
        for (const Corner& corner : corners) {
            const F8 inverse = 1.0f / corner.w;
            const F8 x = corner.x * inverse, y = corner.y * inverse;
            left = min(x, left);
            right = max(x, right);
            bottom = min(y, bottom);
            top = max(y, top);
        }
        // With a little slack for the rounding.
        const auto cellOf = [&](F8 place) {
            return truncate(clamp((place + halfTile) * (1.0f / CellSize), 0, CellsAcross - 1));
        };
        const I8 first = cellOf(left - 0.01f), last = cellOf(right + 0.01f), lowest = cellOf(bottom - 0.01f),
                 highest = cellOf(top + 0.01f);
        for (int lane = 0; lane < 8; ++lane)
            ranges[lane] = {first[lane], lowest[lane], last[lane], highest[lane]};
    }

    // Answers whether the face is seen anywhere, as far as one knows by now.
    bool enterFace(const FaceRun& run, std::int32_t number, const CellRange& range)
    {
        constexpr float HalfCell = CellSize / 2, Reach = HalfCell + 0.01f, HalfTile = TileSize / 2;
        const F8 middleX = LaneNumbers * float{CellSize} + (HalfCell - HalfTile);
        const auto size = [](float value) { return value < 0 ? -value : value; };
        const I8 touched = columns(range.left, range.right);
        const float keyReach = (size(run.keyX) + size(run.keyY)) * Reach;

        bool isSeen = false;
        for (int row = range.bottom; row <= range.top; ++row) {
            const float middleY = static_cast<float>(row * CellSize) + (HalfCell - HalfTile);
            I8 cells = touched, whole = touched;
            for (int i = 0; i < 4; ++i) {
                const F8 edge = run.edgeX[i] * middleX + (run.edgeY[i] * middleY + run.edgeC[i]);
                const float reach = (size(run.edgeX[i]) + size(run.edgeY[i])) * Reach;
                cells &= edge >= -reach;
                whole &= edge >= reach;
            }
            const F8 key = run.keyX * middleX + (run.keyY * middleY + run.keyC);
            const F8 highest = key + keyReach, lowest = key - keyReach;
            const F8 limit = highest + toleranceOf(highest);
            cells &= limit >= load(memory_.cells.farthest[row]);
            // A cell that lies before the near plane in part has to look at its samples.
            whole &= highest < view_.nearestKey;
            const unsigned wholeBits = bits(whole);
            for (unsigned left = bits(cells); left; left &= left - 1) {
                const int column = __builtin_ctz(left);
                isSeen |= run.shape->isTransparent
                              ? enterLayer(run, number, row, column)
                              : enterCell(run, number, row, column, wholeBits >> column & 1, lowest[column],
                                          highest[column]);
            }
        }
        return isSeen;
    }

    bool enterCell(const FaceRun& run, std::int32_t number, int row, int column, bool isWhole, float lowest,
                   float highest)
    {
        TileCells& cells = memory_.cells;
        float& nearest = cells.nearest[row][column];
        if (isWhole && lowest > nearest + toleranceOf(nearest)) {
            cells.face[row][column] = number;
            cells.farthest[row][column] = lowest;
            nearest = highest;
            cells.isStale[row] = static_cast<std::uint8_t>(cells.isStale[row] & ~(1u << column));
            return true;
        }
        if (cells.face[row][column] != TileCells::Mixed)
            giveSamples(row, column);
        if (!enterSamples(run, number, row, column))
            return false;
        nearest = highest > nearest ? highest : nearest;
        cells.isStale[row] = static_cast<std::uint8_t>(cells.isStale[row] | 1u << column);
        return true;
    }

    // What is transparent hides nothing. It lies over the samples that it covers.
    bool enterLayer(const FaceRun& run, std::int32_t number, int row, int column)
    {
        const CellPlace place = placeOf(row, column);
        makeRoom(memory_.layers, 1);
        SampleLayer& layer = memory_.layers.items[memory_.layers.count];
        unsigned any = 0;
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            const F8 key = keyAt(run, x, y);
            const I8 inside =
                areInside(run, x, y) & (key > opaqueKeys(row, column, group)) & (key < view_.nearestKey);
            layer.samples[group] = static_cast<std::uint8_t>(bits(inside));
            any |= layer.samples[group];
        }
        if (!any)
            return false;
        layer.face = number;
        layer.next = memory_.cells.layer[row][column];
        memory_.cells.layer[row][column] = static_cast<std::int32_t>(memory_.layers.count++);
        return true;
    }

    static I8 areInside(const FaceRun& run, F8 x, F8 y)
    {
        I8 inside = allInts(-1);
        for (int i = 0; i < 4; ++i)
            inside &= run.edgeX[i] * x + (run.edgeY[i] * y + run.edgeC[i]) >= 0.0f;
        return inside;
    }

    // What the cell had as a whole, each of its samples has now.
    void giveSamples(int row, int column)
    {
        const std::int32_t face = memory_.cells.face[row][column];
        const FaceRun& run = memory_.runs.items[face];
        const CellPlace place = placeOf(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            store(keys + 8 * group, face == TileCells::Empty ? all(view_.farthestKey) : keyAt(run, x, y));
            store(faces + 8 * group, allInts(face));
        }
        memory_.cells.face[row][column] = TileCells::Mixed;
    }

    bool enterSamples(const FaceRun& run, std::int32_t number, int row, int column)
    {
        const CellPlace place = placeOf(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        unsigned any = 0;
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            I8 inside = areInside(run, x, y);
            const F8 key = keyAt(run, x, y), old = load(keys + 8 * group);
            const F8 tolerance = toleranceOf(old);
            inside &= (key >= old - tolerance) & (key < view_.nearestKey) & (key > view_.farthestKey);
            if (!bits(inside))
                continue;
            I8 wins = inside & (key > old + tolerance);
            if (const unsigned equal = bits(inside & ~wins))
                wins |= comesFirst(run, faces + 8 * group, equal);
            any |= bits(wins);
            store(keys + 8 * group, wins ? key : old);
            store(faces + 8 * group, wins ? allInts(number) : load(faces + 8 * group));
        }
        return any;
    }

    // Where two things are equally near, the scene says which one is seen, so that nothing flickers.
    I8 comesFirst(const FaceRun& run, const std::int32_t* faces, unsigned lanes) const
    {
        I8 first{};
        for (; lanes; lanes &= lanes - 1) {
            const int lane = __builtin_ctz(lanes);
            if (faces[lane] != TileCells::Empty &&
                run.shape->order < memory_.runs.items[faces[lane]].shape->order)
                first[lane] = -1;
        }
        return first;
    }

    const FrameView& view_;
    const SampleGrid& samples_;
    TileMemory& memory_;
    const float middleX_, middleY_;
    float axes_[3][4], origin_[4]; // x, y, w and z of the tile's own space
};

} // namespace qorin::QORIN_LEVEL
