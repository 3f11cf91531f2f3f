// The faces of a shape that may be seen in a tile. What is seen of them there, others find out.
//
//     TileFaces faces(view, samples, false, memory, place);
//     faces.place(shape);
//     int count = faces.select(cluster);         // candidates, in memory.visibility.candidates
//     faces.describe(cluster, first, 8, [](FaceRun& run, const TileRect& rect) { ... });
#pragma once

#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

// Whether none of the faces is seen from its front. The eye, or the direction to it, lies in the mesh.
bool looksAway(const MeshCluster& cluster, const Vector<float>& eye, bool isDirection);
bool looksAway(const PlacedShape& shape, const MeshCluster& cluster);

class TileFaces {
public:
    // In pixels. The faces of fine meshes are shorter, and who smooths these need not know them all.
    static constexpr float LongFace = 4;

    // Narrow faces may also be wanted where they have none of the samples.
    TileFaces(const FrameView& view, const SampleGrid& samples, bool wantsNarrow, TileMemory& memory,
              const TilePlace& tile)
        : view_(view),
          samples_(samples),
          widestNarrow_(wantsNarrow ? 1 : 0),
          memory_(memory),
          tile_(tile)
    {
    }

    // All that follows is about this shape. Its matrix becomes one that looks from the middle of the tile.
    void place(const PlacedShape& shape)
    {
        shape_ = &shape;
        const auto place = [&](const float(&row)[3], float w, float(&placed)[4]) {
            placed[0] = row[0] - tile_.x * w;
            placed[1] = row[1] - tile_.y * w;
            placed[2] = row[2];
            placed[3] = w;
        };
        for (int axis = 0; axis < 3; ++axis)
            place(shape.axes[axis], view_.isParallel ? 0 : shape.axes[axis][2], axes_[axis]);
        place(shape.origin, view_.isParallel ? 1 : shape.origin[2], origin_);
    }

    // Where a box is seen, and the key of its nearest point. False where it has no sample.
    bool findBox(const Box3& box, TileRect& rect, float& nearestKey) const
    {
        const Vector<F8> corners = findBoxCorners(box);
        const Columns seen = project(toTile(corners.x, corners.y, corners.z));
        // Some of what it holds may be narrow.
        const I8 isNarrow = allInts(widestNarrow_ > 0 ? -1 : 0);
        const Reach x = findReach(all(smallest(seen.x)), all(largest(seen.x)), isNarrow),
                    y = findReach(all(smallest(seen.y)), all(largest(seen.y)), isNarrow);
        rect = {x.first[0], y.first[0], x.last[0], y.last[0]};
        nearestKey = largest(seen.z);
        return rect.left <= rect.right && rect.bottom <= rect.top;
    }

    // Finds the faces of a cluster that look here and have a sample, and answers how many. Most of a fine
    // mesh have none.
    int select(const MeshCluster& cluster)
    {
        placePoints(cluster);
        return shape_->reachesNear ? selectAll(cluster) : selectSeen(cluster);
    }

    // Tells `visit` the corners of all such faces, and where they are seen. Not for what reaches near.
    template <class Visit>
    void visitAll(const Visit& visit)
    {
        for (std::uint32_t i = 0; i < shape_->clusterCount; ++i) {
            const MeshCluster& cluster = shape_->mesh->clusters[shape_->firstCluster + i];
            const int count = select(cluster);
            for (int j = 0; j < count; ++j) {
                const FaceCandidate& candidate = memory_.visibility.candidates[j];
                const auto corner = [&](int number) {
                    return memory_.visibility
                        .places[shape_->mesh->corners[number][cluster.firstFace + candidate.face]];
                };
                const float* const corners[]{corner(0), corner(1), corner(2), corner(3)};
                visit(corners, rectOf(candidate));
            }
        }
    }

    static TileRect rectOf(const FaceCandidate& candidate)
    {
        const std::int32_t range = candidate.range;
        return {range & 0xFF, range >> 8 & 0xFF, range >> 16 & 0xFF, range >> 24 & 0xFF};
    }

    // Writes up to eight of the candidates behind the runs of the tile, one after the other, and tells
    // `enter` each of them. Where that answers true, the run is kept.
    template <class Enter>
    void describe(const MeshCluster& cluster, int first, int count, const Enter& enter)
    {
        const FaceCandidate* const candidates = memory_.visibility.candidates + first;
        alignas(32) FacePlanes planes[8];
        const Sides sides = findPlanes(cluster, candidates, count, planes);
        for (unsigned seen = sides.seen; seen; seen &= seen - 1) {
            const int lane = __builtin_ctz(seen);
            const FaceCandidate& candidate = candidates[lane];
            const TileRect rect = rectOf(candidate);
            FaceRun& run = memory_.seen.runs[memory_.seen.runs.count];
            static_cast<FacePlanes&>(run) = planes[lane];
            run.face = cluster.firstFace + candidate.face;
            run.firstPoint = cluster.firstPoint;
            run.isBack = !(sides.lookHere >> lane & 1);
            describe(candidate, rect, run);
            memory_.seen.runs.count += enter(run, rect);
        }
    }

private:
    // Which faces are seen, and which from their front: a bit for each.
    struct Sides {
        unsigned seen, lookHere;
    };

    Sides findPlanes(const MeshCluster& cluster, const FaceCandidate* candidates, int count,
                     FacePlanes (&planes)[8]) const
    {
        Columns corners[4];
        placeCorners(cluster, candidates, count, corners);
        const auto [a, b, c, d] = corners;

        // The plane through the corners: normal * (x, y, z) = distance.
        const F8 acX = c.x - a.x, acY = c.y - a.y, acZ = c.z - a.z, bdX = d.x - b.x, bdY = d.y - b.y,
                 bdZ = d.z - b.z;
        const F8 normalX = acY * bdZ - acZ * bdY, normalY = acZ * bdX - acX * bdZ,
                 normalZ = acX * bdY - acY * bdX;
        const F8 distance = normalX * a.x + normalY * a.y + normalZ * a.z;
        // Its sign tells which side of the face is seen.
        const F8 side = view_.isParallel ? normalZ : distance;
        const I8 looksHere = shape_->isMirrored ? side < 0.0f : side > 0.0f;
        unsigned seen = bits(shape_->isTwoSided ? side != 0.0f : looksHere) & ((1u << count) - 1);
        if (shape_->reachesNear)
            seen &= ~bits(areBeyondTile(corners));
        if (!seen)
            return {};

        const F8 sign = side > 0.0f ? all(1) : all(-1), inverse = 1.0f / side;
        const float overlap = shape_->isTransparent ? 0 : EdgeOverlap;
        const auto edge = [&](const Columns& from, const Columns& to) {
            const F8 x = (from.y * to.w - from.w * to.y) * sign, y = (from.w * to.x - from.x * to.w) * sign;
            return Columns{x, y, (from.x * to.y - from.y * to.x) * sign + (abs(x) + abs(y)) * overlap, F8{}};
        };
        // The one that triangles do not have is the last.
        const Columns ab = edge(a, b), bc = edge(b, c), da = edge(d, a), cd = edge(c, d);
        constexpr int Stride = sizeof(FacePlanes) / sizeof(float);
        toRecords({ab.x, bc.x, da.x, cd.x}, planes->edgeX, Stride);
        toRecords({ab.y, bc.y, da.y, cd.y}, planes->edgeY, Stride);
        toRecords({ab.z, bc.z, da.z, cd.z}, planes->edgeC, Stride);
        toRecords(
            {normalX * inverse, normalY * inverse, (view_.isParallel ? -distance : normalZ) * inverse, F8{}},
            &planes->keyX, Stride);
        return {seen, bits(looksHere)};
    }

    void placeCorners(const MeshCluster& cluster, const FaceCandidate* candidates, int count,
                      Columns (&corners)[4]) const
    {
        for (int i = 0; i < 4; ++i) {
            if (i == 3 && !cluster.hasQuadrilaterals) {
                corners[3] = corners[2];
                return;
            }
            std::uint16_t points[8];
            for (int lane = 0; lane < 8; ++lane)
                points[lane] =
                    shape_->mesh->corners[i][cluster.firstFace + candidates[lane < count ? lane : 0].face];
            corners[i] = cornersOf(memory_.visibility.points, points);
        }
    }

    void describe(const FaceCandidate& candidate, const TileRect& rect, FaceRun& run) const
    {
        run.highestKey = candidate.highestKey;
        run.shape = shape_;
        run.shapeNumber = memory_.seen.shapeCount - 1;
        run.shadows = 0;
        const int width = rect.right - rect.left + 1, height = rect.top - rect.bottom + 1;
        run.isLong = candidate.isLong;
        run.isNarrow = candidate.isNarrow;
        run.isSmall = width <= 2 * CellSize && height <= 2 * CellSize;
        run.isSlim = width <= 2 * CellSize || height <= 2 * CellSize;
        run.size = static_cast<std::uint8_t>(width > height ? width : height);
        run.middleX = static_cast<std::uint8_t>(2 * rect.left + width);
        run.middleY = static_cast<std::uint8_t>(2 * rect.bottom + height);
    }

    // In the tile's own space, as x, y, z and w.
    Columns toTile(F8 x, F8 y, F8 z) const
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
    // slack for the rounding. Without any, the last comes before the first. What is narrow is
    // looked for anywhere in a pixel.
    struct Reach {
        I8 first, last;
    };
    Reach findReach(F8 low, F8 high, I8 isNarrow) const
    {
        constexpr float Slack = 0.01f;
        const auto steps = static_cast<float>(1 << samples_.stepBits), most = TileSize * steps;
        const F8 first = (low + (HalfTile - Slack)) * steps - (isNarrow ? all(1) : all(samples_.highest)),
                 last = (high + (HalfTile + Slack)) * steps - (isNarrow ? F8{} : all(samples_.lowest));
        // Truncating rounds down only what is positive.
        const I8 firstStep = static_cast<std::int32_t>(most) - truncate(most - clamp(first, 0, most)),
                 lastStep = truncate(clamp(last, -1, most - 1) + 1.0f) - 1;
        const I8 isEmpty = firstStep > lastStep;
        return {isEmpty ? allInts(TileSize) : firstStep >> samples_.stepBits, lastStep >> samples_.stepBits};
    }

    void placePoints(const MeshCluster& cluster)
    {
        const MeshArrays& mesh = *shape_->mesh;
        for (std::uint32_t i = 0; i < cluster.pointCount; i += 8) {
            const std::uint32_t point = cluster.firstPoint + i;
            const Columns placed = toTile(load(mesh.x + point), load(mesh.y + point), load(mesh.z + point));
            toRecords(placed, memory_.visibility.points[i], 4);
            if (!shape_->reachesNear)
                toRecords(project(placed), memory_.visibility.places[i], 4);
        }
    }

    static Columns cornersOf(const float (*points)[4], const std::uint16_t* corners)
    {
        return toColumns({points[corners[0]], points[corners[1]], points[corners[2]], points[corners[3]],
                          points[corners[4]], points[corners[5]], points[corners[6]], points[corners[7]]});
    }

    int selectSeen(const MeshCluster& cluster)
    {
        int count = 0;
        for (std::uint32_t i = 0; i < cluster.faceCount; i += 8) {
            const auto corner = [&](int number) {
                return cornersOf(memory_.visibility.places,
                                 shape_->mesh->corners[number] + cluster.firstFace + i);
            };
            const Columns a = corner(0), b = corner(1), c = corner(2),
                          d = cluster.hasQuadrilaterals ? corner(3) : c;
            const F8 left = min(min(a.x, b.x), min(c.x, d.x)), right = max(max(a.x, b.x), max(c.x, d.x)),
                     bottom = min(min(a.y, b.y), min(c.y, d.y)), top = max(max(a.y, b.y), max(c.y, d.y));
            const F8 size = max(right - left, top - bottom),
                     area = (c.x - a.x) * (d.y - b.y) - (c.y - a.y) * (d.x - b.x); // twice
            const I8 isLong = size >= LongFace, isNarrow = isLong & (abs(area) < size * (2 * widestNarrow_));
            const Reach x = findReach(left, right, isNarrow), y = findReach(bottom, top, isNarrow);
            I8 isSeen = (x.first <= x.last) & (y.first <= y.last);
            if (!shape_->isTwoSided) {
                // Seen from the side, it takes the exact planes to tell.
                const F8 slack = (right - left + TileSize) * (top - bottom + TileSize) * 1e-6f;
                isSeen &= (shape_->isMirrored ? -area : area) > -slack;
            }
            const I8 ranges = x.first | y.first << 8 | x.last << 16 | y.last << 24;
            const F8 keys = max(max(a.z, b.z), max(c.z, d.z));
            for (unsigned lanes = bits(isSeen); lanes; lanes &= lanes - 1) {
                const int lane = __builtin_ctz(lanes);
                memory_.visibility.candidates[count++] = {i + static_cast<std::uint32_t>(lane), ranges[lane],
                                                          keys[lane], isLong[lane] != 0, isNarrow[lane] != 0};
            }
        }
        return count;
    }

    // What reaches behind the eye may be seen anywhere.
    int selectAll(const MeshCluster& cluster)
    {
        constexpr std::int32_t WholeTile = (TileSize - 1) << 16 | (TileSize - 1) << 24;
        for (std::uint32_t i = 0; i < cluster.faceCount; ++i)
            memory_.visibility.candidates[i] = {i, WholeTile, view_.nearestKey, true, widestNarrow_ > 0};
        return static_cast<int>(cluster.faceCount);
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

    const FrameView& view_;
    const SampleGrid& samples_;
    const float widestNarrow_; // in pixels
    TileMemory& memory_;
    const TilePlace tile_;
    const PlacedShape* shape_ = nullptr;
    float axes_[3][4], origin_[4]; // x, y, z and w of the tile's own space
};

} // namespace qorin::QORIN_LEVEL
