// Finds out which face is seen at each sample of a tile. Shapes come in from the nearest to the farthest, so
// most are turned away by a look at the cells that they touch, before any of their faces exist.
#pragma once

#include "render/kernels/shared_cells.h"

namespace qorin::QORIN_LEVEL {

// Whether none of the faces is seen from its front. The eye, or the direction to it, lies in the mesh.
bool looksAway(const MeshCluster& cluster, const Vector<float>& eye, bool isDirection);
bool looksAway(const PlacedShape& shape, const MeshCluster& cluster);

// The pixels of a tile that something touches, from its lower left corner, both ends included.
struct TileRect {
    int left, bottom, right, top;
};

// Of a tile that lies there in the picture. The shapes of a strip all touch its rows.
QORIN_INLINE bool touchesTile(const StripShape& shape, int left)
{
    return shape.right >= left && shape.left < left + TileSize;
}
QORIN_INLINE TileRect rectInTile(const StripShape& shape, int left, int bottom)
{
    const auto inside = [](int place) { return place < 0 ? 0 : place >= TileSize ? TileSize - 1 : place; };
    return {inside(shape.left - left), inside(shape.bottom - bottom), inside(shape.right - left),
            inside(shape.top - bottom)};
}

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
          middleY_(middleY),
          shared_(view, samples, memory)
    {
        makeRoom(memory.runs, 1);
        memory.runs.count = 1;
        memory.firstRuns.count = 0;
        makeRoom(memory.firstRuns, 1);
        memory.firstRuns.items[0] = 1;
        memory.shapeCount = 0;
        makeRoom(memory.layers, 1);
        memory.layers.count = 1;
        for (int row = 0; row < CellsAcross; ++row) {
            store(memory.cells.layer[row], allInts(0));
            store(memory.cells.farthest[row], all(view.farthestKey));
            store(memory.cells.nearest[row], all(view.farthestKey));
            store(memory.cells.face[row], allInts(TileCells::Empty));
            memory.cells.isStale[row] = 0;
            std::memset(memory.cells.entries[row], 0, sizeof memory.cells.entries[row]);
        }
    }

    // Nothing is seen in these cells of a row, and their samples keep the colours that they have.
    void leaveOut(int row, unsigned cells)
    {
        leavesOut_ |= cells != 0;
        for (; cells; cells &= cells - 1) {
            const int column = __builtin_ctz(cells);
            memory_.cells.farthest[row][column] = memory_.cells.nearest[row][column] = LeftOut;
        }
    }

    // Whether nothing is seen any more that is not nearer than this.
    bool hidesAll(float key)
    {
        F8 farthest = upToDateFarthest(0);
        for (int row = 1; row < CellsAcross; ++row)
            farthest = min(farthest, upToDateFarthest(row));
        return !bits(all(key + toleranceOf(key)) >= farthest);
    }

    void enterShape(const PlacedShape& shape, float nearestKey, const TileRect& rect)
    {
        if (isHidden(rect, nearestKey))
            return;
        placeInTile(shape);
        makeRoom(memory_.firstRuns, 2);
        ++memory_.shapeCount;
        const MeshCluster* const clusters = shape.mesh->clusters + shape.firstCluster;
        for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
            if (shape.clusterCount == 1 || mayBeSeen(shape, clusters[i]))
                enterCluster(shape, clusters[i]);
        memory_.firstRuns.items[++memory_.firstRuns.count] = memory_.runs.count;
    }

    // Tells `visit` the corners of all faces that look here and may have a sample, and where.
    template <class Visit>
    void visitFaces(const PlacedShape& shape, const Visit& visit)
    {
        placeInTile(shape);
        for (std::uint32_t i = 0; i < shape.clusterCount; ++i) {
            const MeshCluster& cluster = shape.mesh->clusters[shape.firstCluster + i];
            placePoints(shape, cluster);
            const int count = selectFaces(shape, cluster);
            for (int j = 0; j < count; ++j) {
                const FaceCandidate& candidate = memory_.candidates[j];
                const auto corner = [&](int number) {
                    return memory_.places[shape.mesh->corners[number][cluster.firstFace + candidate.face]];
                };
                const float* const corners[]{corner(0), corner(1), corner(2), corner(3)};
                visit(corners, rectOf(candidate.range));
            }
        }
    }

    // The key of a face at eight places.
    static F8 keyAt(const FacePlanes& run, F8 x, F8 y) { return run.keyX * x + (run.keyY * y + run.keyC); }

    // For those who look at the samples of a cell one by one.
    void spreadShares(int row, int column)
    {
        if (memory_.cells.face[row][column] == TileCells::Shared)
            giveSamples(row, column);
    }
    void spreadAllShares()
    {
        for (int row = 0; row < CellsAcross; ++row)
            for (int column = 0; column < CellsAcross; ++column)
                spreadShares(row, column);
    }

    // Of what is seen in a cell and not transparent.
    F8 opaqueKeys(int row, int column, int group) const
    {
        const std::int32_t face = memory_.cells.face[row][column];
        if (face == TileCells::Mixed)
            return load(keysOf(row, column) + 8 * group);
        if (face == TileCells::Empty)
            return all(view_.farthestKey);
        const CellPlace place = placeCell(row, column);
        return keyAt(memory_.runs.items[face], load(samples_.x[group]) + place.x,
                     load(samples_.y[group]) + place.y);
    }
    static I8 opaqueFaces(const TileMemory& memory, int row, int column, int group)
    {
        const std::int32_t face = memory.cells.face[row][column];
        const int place = ((row * CellsAcross + column) * Groups + group) * 8;
        return face == TileCells::Mixed ? load(memory.faces + place) : allInts(face);
    }

private:
    static constexpr bool HasShares = Groups == SampleGrid::RefinedGroups;
    static constexpr float LeftOut = 3e38f; // a key nearer than any

    template <class T>
    T toleranceOf(T key) const
    {
        return abs(key) * view_.keyTolerance + view_.keySlack;
    }

    static I8 columns(int first, int last)
    {
        constexpr I8 Numbers{0, 1, 2, 3, 4, 5, 6, 7};
        return (Numbers >= first) & (Numbers <= last);
    }

    bool isHidden(const TileRect& rect, float nearestKey)
    {
        const I8 touched = columns(rect.left / CellSize, rect.right / CellSize);
        const F8 nearest = all(nearestKey + toleranceOf(nearestKey));
        for (int row = rect.bottom / CellSize; row <= rect.top / CellSize; ++row)
            if (bits(touched & (nearest >= load(memory_.cells.farthest[row]))) &&
                bits(touched & (nearest >= upToDateFarthest(row))))
                return false;
        return true;
    }

    // Entering a face in a cell leaves its farthest key as it was. Only when that decides something is it
    // looked for.
    F8 upToDateFarthest(int row)
    {
        for (unsigned stale = memory_.cells.isStale[row]; stale; stale &= stale - 1)
            findFarthest(row, __builtin_ctz(stale));
        return load(memory_.cells.farthest[row]);
    }
    bool isStale(int row, int column) const { return memory_.cells.isStale[row] >> column & 1; }
    float findFarthest(int row, int column)
    {
        memory_.cells.isStale[row] = static_cast<std::uint8_t>(memory_.cells.isStale[row] & ~(1u << column));
        if (memory_.cells.face[row][column] == TileCells::Shared)
            return memory_.cells.farthest[row][column] = shared_.findFarthest(row, column);
        constexpr int Parts = 4; // at once, as each step waits for the one before
        const float* const keys = keysOf(row, column);
        F8 farthest[Parts];
        for (int part = 0; part < Parts; ++part)
            farthest[part] = load(keys + 8 * part);
        for (int group = Parts; group < Groups; ++group)
            farthest[group % Parts] = min(farthest[group % Parts], load(keys + 8 * group));
        return memory_.cells.farthest[row][column] =
                   smallest(min(min(farthest[0], farthest[1]), min(farthest[2], farthest[3])));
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
            placed[2] = row[2];
            placed[3] = w;
        };
        for (int axis = 0; axis < 3; ++axis)
            place(shape.axes[axis], view_.isParallel ? 0 : shape.axes[axis][2], axes_[axis]);
        place(shape.origin, view_.isParallel ? 1 : shape.origin[2], origin_);
    }

    // A part of a small mesh. Those of large ones were placed by themselves.
    bool mayBeSeen(const PlacedShape& shape, const MeshCluster& cluster)
    {
        if (!shape.isTwoSided && looksAway(shape, cluster))
            return false;
        if (shape.reachesNear)
            return true;
        const Vector<F8> corners = findBoxCorners(cluster.box);
        const Columns seen = project(place(corners.x, corners.y, corners.z));
        const Reach x = findReach(all(smallest(seen.x)), all(largest(seen.x))),
                    y = findReach(all(smallest(seen.y)), all(largest(seen.y)));
        const TileRect rect{x.first[0], y.first[0], x.last[0], y.last[0]};
        return rect.left <= rect.right && rect.bottom <= rect.top && !isHidden(rect, largest(seen.z));
    }

    Columns place(F8 x, F8 y, F8 z) const
    {
        const auto part = [&](int i) {
            return x * axes_[0][i] + (y * axes_[1][i] + (z * axes_[2][i] + origin_[i]));
        };
        return {part(0), part(1), part(2), part(3)};
    }

    // Where points are seen, and as the third their keys.
    Columns project(const Columns& points) const
    {
        const F8 inverse = 1.0f / points.w;
        return {points.x * inverse, points.y * inverse, view_.isParallel ? -points.z : inverse, F8{}};
    }

    // The first and the last pixel in one direction that have a sample between two places, with a little
    // slack for the rounding. Without any, the last comes before the first.
    struct Reach {
        I8 first, last;
    };
    Reach findReach(F8 low, F8 high) const
    {
        constexpr float Slack = 0.01f;
        const auto steps = static_cast<float>(1 << samples_.stepBits), most = TileSize * steps;
        const F8 first = (low + (HalfTile - Slack)) * steps - samples_.highest,
                 last = (high + (HalfTile + Slack)) * steps - samples_.lowest;
        // Truncating rounds down only what is positive.
        const I8 firstStep = static_cast<std::int32_t>(most) - truncate(most - clamp(first, 0, most)),
                 lastStep = truncate(clamp(last, -1, most - 1) + 1.0f) - 1;
        const I8 isEmpty = firstStep > lastStep;
        return {isEmpty ? allInts(TileSize) : firstStep >> samples_.stepBits, lastStep >> samples_.stepBits};
    }

    void placePoints(const PlacedShape& shape, const MeshCluster& cluster)
    {
        const MeshArrays& mesh = *shape.mesh;
        for (std::uint32_t i = 0; i < cluster.pointCount; i += 8) {
            const std::uint32_t point = cluster.firstPoint + i;
            const Columns placed = place(load(mesh.x + point), load(mesh.y + point), load(mesh.z + point));
            toRecords(placed, memory_.points[i], 4);
            if (!shape.reachesNear)
                toRecords(project(placed), memory_.places[i], 4);
        }
    }

    void enterCluster(const PlacedShape& shape, const MeshCluster& cluster)
    {
        placePoints(shape, cluster);
        makeRoom(memory_.runs, cluster.faceCount);
        int count = shape.reachesNear ? takeFaces(cluster) : selectFaces(shape, cluster);
        // The parts of large meshes came in by themselves, the nearest first: few of their faces are hidden,
        // unless cells are left out.
        if (shape.clusterCount > 1 || leavesOut_)
            count = leaveOutHidden(count);
        for (int first = 0; first < count; first += 8)
            enterFaces(shape, cluster, first, count - first < 8 ? count - first : 8);
    }

    static Columns cornersOf(const float (*points)[4], const std::uint16_t* corners)
    {
        return toColumns({points[corners[0]], points[corners[1]], points[corners[2]], points[corners[3]],
                          points[corners[4]], points[corners[5]], points[corners[6]], points[corners[7]]});
    }

    // The faces that look here and have a sample in the tile. Most of a fine mesh have none.
    int selectFaces(const PlacedShape& shape, const MeshCluster& cluster)
    {
        int count = 0;
        for (std::uint32_t i = 0; i < cluster.faceCount; i += 8) {
            const auto corner = [&](int number) {
                return cornersOf(memory_.places, shape.mesh->corners[number] + cluster.firstFace + i);
            };
            const Columns a = corner(0), b = corner(1), c = corner(2),
                          d = cluster.hasQuadrilaterals ? corner(3) : c;
            const F8 left = min(min(a.x, b.x), min(c.x, d.x)), right = max(max(a.x, b.x), max(c.x, d.x)),
                     bottom = min(min(a.y, b.y), min(c.y, d.y)), top = max(max(a.y, b.y), max(c.y, d.y));
            const Reach x = findReach(left, right), y = findReach(bottom, top);
            I8 isSeen = (x.first <= x.last) & (y.first <= y.last);
            if (!shape.isTwoSided) {
                // Seen from the side, it takes the exact planes to tell.
                const F8 area = (c.x - a.x) * (d.y - b.y) - (c.y - a.y) * (d.x - b.x),
                         slack = (right - left + TileSize) * (top - bottom + TileSize) * 1e-6f;
                isSeen &= (shape.isMirrored ? -area : area) > -slack;
            }
            const I8 ranges = x.first | y.first << 8 | x.last << 16 | y.last << 24;
            const F8 keys = max(max(a.z, b.z), max(c.z, d.z));
            for (unsigned lanes = bits(isSeen); lanes; lanes &= lanes - 1) {
                const int lane = __builtin_ctz(lanes);
                memory_.candidates[count++] = {i + static_cast<std::uint32_t>(lane), ranges[lane],
                                               keys[lane]};
            }
        }
        return count;
    }

    // A small face lies in one cell or in a few, and is often hidden there. To see that costs less than its
    // planes do.
    int leaveOutHidden(int count)
    {
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const FaceCandidate candidate = memory_.candidates[i];
            const TileRect rect = rectOf(candidate.range);
            const int bottom = rect.bottom / CellSize, top = rect.top / CellSize, left = rect.left / CellSize,
                      right = rect.right / CellSize;
            const float limit = candidate.highestKey + toleranceOf(candidate.highestKey);
            const auto isHidden = [&](int row, int column) -> unsigned {
                return !(limit >= memory_.cells.farthest[row][column]);
            };
            const unsigned hasOnlyCorners = top - bottom <= 1 && right - left <= 1;
            memory_.candidates[kept] = candidate;
            kept += !(hasOnlyCorners & isHidden(bottom, left) & isHidden(bottom, right) &
                      isHidden(top, left) & isHidden(top, right));
        }
        return kept;
    }

    static TileRect rectOf(std::int32_t range)
    {
        return {range & 0xFF, range >> 8 & 0xFF, range >> 16 & 0xFF, range >> 24 & 0xFF};
    }

    // What reaches behind the eye may be seen anywhere.
    int takeFaces(const MeshCluster& cluster)
    {
        constexpr std::int32_t WholeTile = (TileSize - 1) << 16 | (TileSize - 1) << 24;
        for (std::uint32_t i = 0; i < cluster.faceCount; ++i)
            memory_.candidates[i] = {i, WholeTile, view_.nearestKey};
        return static_cast<int>(cluster.faceCount);
    }

    // Up to eight faces at once, as far as the planes.
    void enterFaces(const PlacedShape& shape, const MeshCluster& cluster, int first, int count)
    {
        const FaceCandidate* const candidates = memory_.candidates + first;
        Columns corners[4];
        for (int i = 0; i < 4; ++i) {
            if (i == 3 && !cluster.hasQuadrilaterals) {
                corners[3] = corners[2];
                break;
            }
            std::uint16_t points[8];
            for (int lane = 0; lane < 8; ++lane)
                points[lane] =
                    shape.mesh->corners[i][cluster.firstFace + candidates[lane < count ? lane : 0].face];
            corners[i] = cornersOf(memory_.points, points);
        }
        const auto [a, b, c, d] = corners;

        // The plane through the corners: normal * (x, y, z) = distance.
        const F8 acX = c.x - a.x, acY = c.y - a.y, acZ = c.z - a.z, bdX = d.x - b.x, bdY = d.y - b.y,
                 bdZ = d.z - b.z;
        const F8 normalX = acY * bdZ - acZ * bdY, normalY = acZ * bdX - acX * bdZ,
                 normalZ = acX * bdY - acY * bdX;
        const F8 distance = normalX * a.x + normalY * a.y + normalZ * a.z;
        // Its sign tells which side of the face is seen.
        const F8 side = view_.isParallel ? normalZ : distance;
        const I8 looksHere = shape.isMirrored ? side < 0.0f : side > 0.0f;
        unsigned seen = bits(shape.isTwoSided ? side != 0.0f : looksHere) & ((1u << count) - 1);
        if (shape.reachesNear)
            seen &= ~bits(areBeyondTile(corners));
        if (!seen)
            return;

        const F8 sign = side > 0.0f ? all(1) : all(-1), inverse = 1.0f / side;
        const float overlap = shape.isTransparent ? 0 : EdgeOverlap;
        const auto edge = [&](const Columns& from, const Columns& to) {
            const F8 x = (from.y * to.w - from.w * to.y) * sign, y = (from.w * to.x - from.x * to.w) * sign;
            return Columns{x, y, (from.x * to.y - from.y * to.x) * sign + (abs(x) + abs(y)) * overlap, F8{}};
        };
        // The one that triangles do not have is the last.
        const Columns ab = edge(a, b), bc = edge(b, c), da = edge(d, a), cd = edge(c, d);
        alignas(32) FacePlanes planes[8];
        constexpr int Stride = sizeof(FacePlanes) / sizeof(float);
        toRecords({ab.x, bc.x, da.x, cd.x}, planes->edgeX, Stride);
        toRecords({ab.y, bc.y, da.y, cd.y}, planes->edgeY, Stride);
        toRecords({ab.z, bc.z, da.z, cd.z}, planes->edgeC, Stride);
        toRecords(
            {normalX * inverse, normalY * inverse, (view_.isParallel ? -distance : normalZ) * inverse, F8{}},
            &planes->keyX, Stride);

        const unsigned looksHereBits = bits(looksHere);
        for (; seen; seen &= seen - 1) {
            const int lane = __builtin_ctz(seen);
            const FaceCandidate& candidate = candidates[lane];
            FaceRun& run = memory_.runs.items[memory_.runs.count];
            static_cast<FacePlanes&>(run) = planes[lane];
            run.highestKey = candidate.highestKey;
            run.face = cluster.firstFace + candidate.face;
            run.firstPoint = cluster.firstPoint;
            run.shape = &shape;
            run.shapeNumber = memory_.shapeCount - 1;
            run.color = 0;
            run.isBack = !(looksHereBits >> lane & 1);
            const TileRect rect = rectOf(candidate.range);
            const auto number = static_cast<std::int32_t>(memory_.runs.count);
            const auto fitsIn = [&rect](int size) {
                return rect.right - rect.left < size && rect.top - rect.bottom < size;
            };
            run.isSmall = fitsIn(2 * CellSize);
            const int width = rect.right - rect.left + 1, height = rect.top - rect.bottom + 1;
            run.size = static_cast<std::uint8_t>(width > height ? width : height);
            run.middleX = static_cast<std::uint8_t>(2 * rect.left + width);
            run.middleY = static_cast<std::uint8_t>(2 * rect.bottom + height);
            // A face that touches few pixels, or covers no cell, need not ask how it lies in them.
            const bool hasFewPixels = Groups == SampleGrid::PlainGroups && (run.isSmall || width < CellSize);
            if (hasFewPixels && !shape.isTransparent ? enterRows(run, number, rect)
                                                     : enterFace(run, number, rect))
                ++memory_.runs.count;
        }
    }

    static I8 areBeyondTile(const Columns (&corners)[4])
    {
        I8 left = allInts(-1), right = left, below = left, above = left;
        for (const Columns& corner : corners) {
            const F8 half = corner.w * HalfTile;
            left &= corner.x < -half;
            right &= corner.x > half;
            below &= corner.y < -half;
            above &= corner.y > half;
        }
        return left | right | below | above;
    }

    // The samples of a cell within a rectangle, of which a face is to get some.
    struct CellPart {
        int row, column;
        TileRect part;
        float highest; // key of the face in the cell
    };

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
        const float limit = run.highestKey + toleranceOf(run.highestKey);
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
            const CellRows rows(first, last, run.keyY * y + run.keyC);
            for (int column = rect.left / CellSize; column <= rect.right / CellSize; ++column) {
                if (!(limit >= memory_.cells.farthest[row][column]))
                    continue;
                const CellPart cell = openCell(row, column, rect, run.highestKey);
                if (enterPixels(run, number, cell, rows)) {
                    markEntered(cell, number);
                    isSeen = true;
                }
            }
        }
        return isSeen;
    }

    // Of each row of a cell: where a face begins and ends, and what the row adds to its key.
    struct CellRows {
        alignas(32) float first[CellSize], last[CellSize], keys[CellSize];

        CellRows(F8 from, F8 to, F8 added)
        {
            store(first, from);
            store(last, to);
            store(keys, added);
        }
    };
    bool enterPixels(const FaceRun& run, std::int32_t number, const CellPart& cell,
                     const CellRows& rows) const
    {
        const F8 x = LaneNumbers + (placeCell(cell.row, cell.column).x + 0.5f), across = run.keyX * x;
        float* const keys = keysOf(cell.row, cell.column);
        std::int32_t* const faces = facesOf(cell.row, cell.column);
        I8 any{};
        for (int y = cell.part.bottom; y <= cell.part.top; ++y) {
            const I8 inside = (x >= rows.first[y]) & (x <= rows.last[y]);
            any |= enterGroup(run, number, across + rows.keys[y], cell.highest, inside, keys + 8 * y,
                              faces + 8 * y);
        }
        return bits(any);
    }

    using FaceSides = SampleSets<1>::Side[4];

    // Answers whether the face is seen anywhere, as far as one knows by now.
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
        cells &= highest + toleranceOf(highest) >= load(memory_.cells.farthest[row]);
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
        const float limit = fit.highest + toleranceOf(fit.highest);
        if (fit.isOutside || !(limit >= memory_.cells.farthest[row][column]))
            return false;
        if (run.shape->isTransparent)
            return enterLayer(run, number, row, column);
        // A cell that lies before the near plane in part has to look at its samples.
        const bool isCut = !(fit.highest < view_.nearestKey), isWhole = !fit.edges && !isCut,
                   isShared = HasShares && !isCut && shared_.accept(row, column);
        if (isWhole && enterWholeCell(number, row, column, fit.lowest, fit.highest))
            return true;
        // What covers a cell is mostly behind all that is in it, and to ask a shared cell costs little.
        if ((isWhole || isShared) && isStale(row, column) && !(limit >= findFarthest(row, column)))
            return false;
        if (!isShared)
            return enterSamplesOf(run, number, openCell(row, column, rect, fit.highest), fit.edges);
        I8 samples = allInts(-1);
        for (unsigned left = fit.edges; left; left &= left - 1)
            shared_.sets().cut(sides[__builtin_ctz(left)], placeCell(row, column), &samples);
        if (!shared_.enter(run, number, row, column, samples))
            return false;
        markChanged(row, column, fit.highest);
        return true;
    }

    // Where a face covers a cell and lies before all that was in it.
    bool enterWholeCell(std::int32_t number, int row, int column, float lowest, float highest)
    {
        TileCells& cells = memory_.cells;
        float& nearest = cells.nearest[row][column];
        if (!(lowest > nearest + toleranceOf(nearest)))
            return false;
        cells.face[row][column] = number;
        cells.farthest[row][column] = lowest;
        nearest = highest;
        cells.isStale[row] = static_cast<std::uint8_t>(cells.isStale[row] & ~(1u << column));
        return true;
    }

    CellPart openCell(int row, int column, const TileRect& rect, float highest)
    {
        if (memory_.cells.face[row][column] != TileCells::Mixed)
            giveSamples(row, column);
        memory_.cells.shareCount[row][column] = 0;
        const int left = column * CellSize, bottom = row * CellSize;
        const auto inside = [](int place) { return place < 0 ? 0 : place < CellSize ? place : CellSize - 1; };
        return {row,
                column,
                {inside(rect.left - left), inside(rect.bottom - bottom), inside(rect.right - left),
                 inside(rect.top - bottom)},
                highest};
    }
    void markChanged(int row, int column, float highest)
    {
        float& nearest = memory_.cells.nearest[row][column];
        nearest = max(highest, nearest);
        memory_.cells.isStale[row] = static_cast<std::uint8_t>(memory_.cells.isStale[row] | 1u << column);
    }
    void markEntered(const CellPart& cell, std::int32_t number)
    {
        markChanged(cell.row, cell.column, cell.highest);
        TileCells& cells = memory_.cells;
        std::uint8_t& entries = cells.entries[cell.row][cell.column];
        entries = static_cast<std::uint8_t>(entries + (entries < 255));
        if (entries < TileCells::MostEntered)
            cells.entered[cell.row][cell.column][entries] = number;
    }

    // Only the given edges go through the cell.
    bool enterSamplesOf(const FaceRun& run, std::int32_t number, const CellPart& cell, unsigned edges)
    {
        FacePlanes planes;
        int count = 0;
        for (; edges; edges &= edges - 1, ++count) {
            const int edge = __builtin_ctz(edges);
            planes.edgeX[count] = run.edgeX[edge];
            planes.edgeY[count] = run.edgeY[edge];
            planes.edgeC[count] = run.edgeC[edge];
        }
        const auto enter = [&] {
            switch (count) {
            case 0:
                return enterSamples<0>(run, number, cell, planes);
            case 1:
                return enterSamples<1>(run, number, cell, planes);
            case 2:
                return enterSamples<2>(run, number, cell, planes);
            case 3:
                return enterSamples<3>(run, number, cell, planes);
            default:
                return enterSamples<4>(run, number, cell, planes);
            }
        };
        if (!enter())
            return false;
        markEntered(cell, number);
        return true;
    }

    // What is transparent hides nothing. It lies over the samples that it covers.
    bool enterLayer(const FaceRun& run, std::int32_t number, int row, int column)
    {
        spreadShares(row, column);
        const CellPlace place = placeCell(row, column);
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

    // What the cell had as a whole, each of its samples has now.
    void giveSamples(int row, int column)
    {
        const std::int32_t face = memory_.cells.face[row][column];
        if (face == TileCells::Shared)
            return spread(row, column);
        const FaceRun& run = memory_.runs.items[face];
        const CellPlace place = placeCell(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            store(keys + 8 * group, face == TileCells::Empty ? all(view_.farthestKey) : keyAt(run, x, y));
            store(faces + 8 * group, allInts(face));
        }
        memory_.cells.face[row][column] = TileCells::Mixed;
        memory_.cells.entries[row][column] = 0;
        memory_.cells.entered[row][column][0] = face;
    }

    void spread(int row, int column)
    {
        constexpr int GroupsAcross = Groups / CellSize;
        // Of the two pixels in the first group of a row.
        constexpr I8 Bits{1, 1 << 8, 1 << 16, 1 << 24, 2, 2 << 8, 2 << 16, 2 << 24};
        const CellPlace place = placeCell(row, column);
        float* const keys = keysOf(row, column);
        std::int32_t* const faces = facesOf(row, column);
        TileCells& cells = memory_.cells;
        const int count = cells.shareCount[row][column];
        for (int group = 0; group < Groups; ++group) {
            const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
            F8 key = all(view_.farthestKey);
            I8 seen = allInts(TileCells::Empty);
            for (int i = 0; i < count; ++i) {
                const FaceShare& share = memory_.shares[row][column][i];
                const I8 isOwn =
                    (allInts(share.samples[group / GroupsAcross]) & (Bits << group % GroupsAcross * 2)) != 0;
                key = isOwn ? keyAt(memory_.runs.items[share.face], x, y) : key;
                seen = isOwn ? allInts(share.face) : seen;
            }
            store(keys + 8 * group, key);
            store(faces + 8 * group, seen);
        }
        cells.face[row][column] = TileCells::Mixed;
        cells.entries[row][column] = static_cast<std::uint8_t>(count);
        cells.entered[row][column][0] = TileCells::Empty;
        for (int i = 0; i < count; ++i)
            cells.entered[row][column][i + 1] = memory_.shares[row][column][i].face;
    }

    template <int EdgeCount>
    bool enterSamples(const FaceRun& run, std::int32_t number, const CellPart& cell, const FacePlanes& edges)
    {
        return samples_.isRegular ? enterSamples<EdgeCount, true>(run, number, cell, edges)
                                  : enterSamples<EdgeCount, false>(run, number, cell, edges);
    }

    template <int EdgeCount, bool IsRegular>
    bool enterSamples(const FaceRun& run, std::int32_t number, const CellPart& cell, const FacePlanes& edges)
    {
        constexpr int GroupsAcross = Groups / CellSize, GroupWidth = CellSize / GroupsAcross,
                      Key = EdgeCount; // the planes are those of the edges and this one
        const CellPlace place = placeCell(cell.row, cell.column);
        const int left = cell.part.left / GroupWidth, right = cell.part.right / GroupWidth;
        F8 across[EdgeCount + 1][GroupsAcross], upwards[EdgeCount + 1];
        const auto findAcross = [&](int column, int group) {
            const F8 x = load(samples_.x[group]) + place.x;
            for (int i = 0; i < EdgeCount; ++i)
                across[i][column] = edges.edgeX[i] * x;
            across[Key][column] = run.keyX * x;
        };
        const auto findUpwards = [&](int group) {
            const F8 y = load(samples_.y[group]) + place.y;
            for (int i = 0; i < EdgeCount; ++i)
                upwards[i] = edges.edgeY[i] * y + edges.edgeC[i];
            upwards[Key] = run.keyY * y + run.keyC;
        };
        if (IsRegular)
            for (int column = left; column <= right; ++column)
                findAcross(column, column);

        I8 any{};
        for (int y = cell.part.bottom; y <= cell.part.top; ++y) {
            const int first = y * GroupsAcross;
            float* const keys = keysOf(cell.row, cell.column) + 8 * first;
            std::int32_t* const faces = facesOf(cell.row, cell.column) + 8 * first;
            if (IsRegular)
                findUpwards(first);
            for (int column = left; column <= right; ++column) {
                if (!IsRegular) {
                    findAcross(column, first + column);
                    findUpwards(first + column);
                }
                I8 inside = allInts(-1);
                for (int i = 0; i < EdgeCount; ++i)
                    inside &= across[i][column] + upwards[i] >= 0.0f;
                any |= enterGroup(run, number, across[Key][column] + upwards[Key], cell.highest, inside,
                                  keys + 8 * column, faces + 8 * column);
            }
        }
        return bits(any);
    }

    // Answers which of eight samples inside of a face now show it. Its key is nowhere higher than `highest`.
    __attribute__((always_inline)) I8 enterGroup(const FaceRun& run, std::int32_t number, F8 key,
                                                 float highest, I8 inside, float* keys,
                                                 std::int32_t* faces) const
    {
        const float tolerance = toleranceOf(highest);
        const F8 old = load(keys);
        inside &= key + tolerance >= old;
        if (!(highest < view_.nearestKey))
            inside &= key < view_.nearestKey;
        I8 wins = inside & (key - tolerance > old);
        if (const unsigned equal = bits(inside & ~wins))
            wins |= comesFirst(run, faces, equal);
        store(keys, wins ? key : old);
        store(faces, wins ? allInts(number) : load(faces));
        return wins;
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
    SharedCells shared_;
    bool leavesOut_ = false;
    float axes_[3][4], origin_[4]; // x, y, z and w of the tile's own space
};

} // namespace qorin::QORIN_LEVEL
