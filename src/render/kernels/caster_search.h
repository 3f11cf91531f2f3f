// Finds the faces that stand between a light and some receiver, which says what it wants to know of them:
//
//     class Receiver {
//         const Vector<float>&low() const, &high() const; // a box around the places that are lit
//         float slack() const, gap() const;               // see ShadowRays
//         F8 most(const Vector<F8>& v) const;             // the highest product with any of the places
//         bool take(const PlacedShape& shape);            // all that follows is of this one; false for none
//         bool isOwn() const;                             // whether it is the shape that is shone on
//         bool wantsWidths() const;
//         void look(const Vector<F8> (&corners)[4]);      // at eight faces, of which some follow
//         void enter(const ShadowFace& face, unsigned lanes, std::uint32_t number, bool looksHere);
//         bool isDark() const; // no more shadows can be seen
//     };
//     CasterSearch(lights, light, receiver).search();
//
// All places are those of the scene, seen from the light, which is the origin: so an edge of a face spans a
// plane with it, and a ray passes on one side of that or the other.
#pragma once

#include "render/kernels/shadow_shaft.h"
#include "render/kernels/tile_faces.h"
#include "render/real_lights.h"

namespace qorin::QORIN_LEVEL {

// Beyond is where the product with the normal comes to no less than `least`.
struct ShadowPlane {
    Vector<float> normal;
    float least;

    I8 isBeyond(const Vector<F8>& ray) const { return dot(ray, normal) >= least; }
};

// What a ray has to pass to be in the shadow of a face, or of several together that have six edges around
// them.
struct ShadowFace {
    ShadowPlane edges[4], ends[2], plane;
    float width; // only where it is wanted
};

QORIN_INLINE F8 reach(const Vector<F8>& v) { return abs(v.x) + abs(v.y) + abs(v.z); }

template <class Receiver>
class CasterSearch {
public:
    CasterSearch(const ShadowCasters& casters, const RealLight& light, Receiver& receiver)
        : casters_(casters),
          light_(light.scenePosition),
          receiver_(receiver),
          shaft_(receiver.low(), receiver.high(), receiver.slack())
    {
    }

    void search()
    {
        // Of each level, the nodes that are still to be looked into.
        int level = casters_.levelCount - 1;
        std::uint32_t first[ShadowCasters::MostLevels]{};
        unsigned left[ShadowCasters::MostLevels];
        left[level] = shaft_.touched(boxesOf(casters_.levels[level], 0));
        while (level < casters_.levelCount) {
            if (!left[level]) {
                ++level;
                continue;
            }
            const std::uint32_t node = first[level] + static_cast<std::uint32_t>(__builtin_ctz(left[level]));
            left[level] &= left[level] - 1;
            if (level > 0) {
                first[--level] = node * 8;
                left[level] = shaft_.touched(boxesOf(casters_.levels[level], node * 8));
                continue;
            }
            enterShape(*casters_.shapes[node]);
            if (receiver_.isDark())
                return;
        }
    }

private:
    Boxes boxesOf(const ShadowCasters::Level& level, std::uint32_t first) const
    {
        Boxes boxes;
        for (int axis = 0; axis < 3; ++axis) {
            boxes.low[axis] = load(level.sides[0][axis] + first) - light_[axis];
            boxes.high[axis] = load(level.sides[1][axis] + first) - light_[axis];
        }
        return boxes;
    }

    void enterShape(const PlacedShape& shape)
    {
        if (!receiver_.take(shape))
            return;
        for (int axis = 0; axis < 3; ++axis)
            origin_[axis] = shape.origin[axis] - light_[axis];
        const MeshCluster* const clusters = shape.mesh->clusters + shape.firstCluster;
        if (shape.clusterCount == 1)
            return enterCluster(shape, *clusters);
        const Vector<float> light = findLightInMesh(shape);
        for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
            if (shape.isTwoSided || !looksAway(clusters[i], light, false))
                enterCluster(shape, clusters[i]);
    }

    Vector<float> findLightInMesh(const PlacedShape& shape) const
    {
        const auto axis = [&](int i) { return vectorOf(shape.axes[i]); };
        const Vector<float> x = cross(axis(1), axis(2)), y = cross(axis(2), axis(0)),
                            z = cross(axis(0), axis(1)), light = vectorOf(origin_) * (-1 / dot(x, axis(0)));
        return {dot(light, x), dot(light, y), dot(light, z)};
    }

    // The sums run in the order in which a point's do, so that no rounding carries a face out of its box.
    Boxes place(const PlacedShape& shape, const FaceBoxes& boxes) const
    {
        Boxes placed;
        for (int part = 0; part < 3; ++part) {
            F8 least = all(origin_[part]), most = least;
            for (int axis = 2; axis >= 0; --axis) {
                const F8 a = load(boxes.low[axis]) * shape.axes[axis][part],
                         b = load(boxes.high[axis]) * shape.axes[axis][part];
                least += min(a, b);
                most += max(a, b);
            }
            placed.low[part] = least;
            placed.high[part] = most;
        }
        return placed;
    }

    // A bit for each eight faces. To form them takes much longer than a look at their box.
    unsigned findTouched(const PlacedShape& shape, const MeshCluster& cluster) const
    {
        const std::uint32_t count = (cluster.faceCount + 7) / 8;
        if (count == 1)
            return 1;
        unsigned touched = 0;
        const FaceBoxes* boxes = shape.mesh->boxes + cluster.firstBoxes;
        for (std::uint32_t first = 0; first < count; first += FaceBoxes::Count)
            touched |= shaft_.touched(place(shape, *boxes++)) << first;
        return touched & ((1u << count) - 1);
    }

    void enterCluster(const PlacedShape& shape, const MeshCluster& cluster)
    {
        unsigned left = findTouched(shape, cluster);
        if (!left)
            return;
        const MeshArrays& mesh = *shape.mesh;
        for (std::uint32_t i = 0; i < cluster.pointCount; i += 8) {
            const F8 x = load(mesh.x + cluster.firstPoint + i), y = load(mesh.y + cluster.firstPoint + i),
                     z = load(mesh.z + cluster.firstPoint + i);
            for (int part = 0; part < 3; ++part)
                store(points_[part] + i,
                      x * shape.axes[0][part] +
                          (y * shape.axes[1][part] + (z * shape.axes[2][part] + origin_[part])));
        }
        for (; left; left &= left - 1)
            enterFaces(shape, cluster.firstFace + 8 * static_cast<std::uint32_t>(__builtin_ctz(left)),
                       cluster.pointCount <= 8);
    }

    // Only faces that the light sees cast a shadow, as the camera would see them from there.
    void enterFaces(const PlacedShape& shape, std::uint32_t firstFace, bool hasFewPoints)
    {
        Vector<F8> corners[4];
        for (int i = 0; i < 4; ++i) {
            const I8 points = loadShorts(shape.mesh->corners[i] + firstFace);
            const auto at = [&](const float* places) {
                return hasFewPoints ? pick(load(places), points) : gather(places, points);
            };
            corners[i] = {at(points_[0]), at(points_[1]), at(points_[2])};
        }
        const Vector<F8> normal = cross(corners[2] - corners[0], corners[3] - corners[1]);
        const F8 distance = dot(normal, corners[0]);
        const I8 looksHere = shape.isMirrored ? distance < 0.0f : distance > 0.0f;
        I8 seen = shape.isTwoSided ? distance != 0.0f : looksHere;
        const F8 sign = distance > 0.0f ? all(1) : all(-1);

        const Vector<F8> away = normal * sign;
        const F8 least = distance * sign + reach(away) * receiver_.slack();
        seen &= receiver_.most(away) > least;
        const F8 widths = receiver_.wantsWidths() ? findWidths(corners, normal) : all(0);
        const bool isBox = shape.mesh->isBox && !shape.isTransparent && !receiver_.isOwn();
        const Outline outline =
            isBox ? findOutline(corners, normal, distance, looksHere, away, least) : Outline{};
        unsigned reached[4];
        Vector<F8> edges[4];
        F8 slacks[4];
        for (int i = 0; i < 4 && bits(seen); ++i) {
            // Half of it is the product of the corners. Formed like this, a short edge far from the light is
            // exact enough, and two faces have the same numbers for the edge that they share.
            const Vector<F8>&from = corners[i], &to = corners[(i + 1) & 3];
            edges[i] = cross(from + to, to - from) * sign;
            slacks[i] = receiver_.isOwn() ? all(0) : reach(edges[i]) * -receiver_.gap();
            const I8 isReached = receiver_.most(edges[i]) >= slacks[i];
            if (outline.front)
                reached[i] = bits(isReached);
            else
                seen &= isReached;
        }
        if (outline.front) {
            receiver_.look(corners);
            if (enterOutline(*shape.mesh, firstFace, outline, edges, slacks, reached, away, least))
                return;
            for (const unsigned lanes : reached)
                seen &= lanesOf(lanes);
        }
        if (!bits(seen))
            return;
        receiver_.look(corners);
        const Ends ends = findEnds(corners);
        for (unsigned left = bits(seen); left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            ShadowFace face;
            for (int i = 0; i < 4; ++i)
                face.edges[i] = {{edges[i].x[lane], edges[i].y[lane], edges[i].z[lane]}, slacks[i][lane]};
            for (int i = 0; i < 2; ++i)
                face.ends[i] = {{ends.normals[i].x[lane], ends.normals[i].y[lane], ends.normals[i].z[lane]},
                                ends.least[lane]};
            face.plane = {{away.x[lane], away.y[lane], away.z[lane]}, least[lane]};
            face.width = widths[lane];
            receiver_.enter(face, 1u << lane, firstFace + static_cast<std::uint32_t>(lane),
                            looksHere[lane] != 0);
        }
    }

    // What lies behind all faces of a box that the light sees is in its shadow where it is within the edges
    // around them: one shadow, in place of three that overlap. There is room for one of the faces' planes, so
    // all places must lie behind the others.
    struct Outline {
        unsigned front; // the faces; none where the box cannot be taken as a whole
        int plane;
    };
    Outline findOutline(const Vector<F8> (&corners)[4], const Vector<F8>& normal, F8 distance, I8 looksHere,
                        const Vector<F8>& away, F8 least) const
    {
        const unsigned front = bits(looksHere),
                       crossed = front & ~bits(receiver_.most(away * -1.0f) < least * -1.0f);
        if (!(front & (front - 1)) || (crossed & (crossed - 1)))
            return {};
        // When the light sees all faces from the side, their edges nearly lie on one line, see findEnds. And
        // a plane that it just passes over has all near things within its slack.
        constexpr float Broad = 0.25f, Turned = 0.1f; // sines
        const Vector<F8> first = corners[2] - corners[0], second = corners[3] - corners[1];
        const F8 size = max(dot(first, first), dot(second, second)), way = dot(corners[0], corners[0]),
                 facing = distance * distance;
        const unsigned broad = bits((size < way) & (facing > size * size * way * (Broad * Broad))),
                       turned = bits(facing > dot(normal, normal) * way * (Turned * Turned));
        if (!(front & broad) || (crossed & ~turned))
            return {};
        return {front, __builtin_ctz(crossed ? crossed : front)};
    }

    // False when the faces have more edges around them, which only rounding can do.
    bool enterOutline(const MeshArrays& mesh, std::uint32_t firstFace, const Outline& outline,
                      const Vector<F8> (&edges)[4], const F8 (&slacks)[4], const unsigned (&reached)[4],
                      const Vector<F8>& away, F8 least)
    {
        const auto pointOf = [&](int corner, int lane) {
            return unsigned{mesh.corners[corner & 3][firstFace + static_cast<std::uint32_t>(lane)]};
        };
        std::uint64_t ways = 0; // along the edges, from one point to the next
        for (unsigned left = outline.front; left; left &= left - 1)
            for (int i = 0, lane = __builtin_ctz(left); i < 4; ++i)
                ways |= std::uint64_t{1} << (8 * pointOf(i, lane) + pointOf(i + 1, lane));
        ShadowFace face;
        ShadowPlane* const sides[]{face.edges,     face.edges + 1, face.edges + 2,
                                   face.edges + 3, face.ends,      face.ends + 1};
        unsigned count = 0;
        bool isReached = true;
        for (unsigned left = outline.front; left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            for (int i = 0; i < 4; ++i) {
                if (ways >> (8 * pointOf(i + 1, lane) + pointOf(i, lane)) & 1)
                    continue; // another of the faces goes on there
                if (count == 6)
                    return false;
                *sides[count++] = {{edges[i].x[lane], edges[i].y[lane], edges[i].z[lane]}, slacks[i][lane]};
                isReached &= reached[i] >> lane & 1;
            }
        }
        if (count < 6)
            return false;
        if (!isReached)
            return true;
        const int lane = outline.plane;
        face.plane = {{away.x[lane], away.y[lane], away.z[lane]}, least[lane]};
        face.width = 0;
        receiver_.enter(face, outline.front, firstFace + static_cast<std::uint32_t>(lane), true);
        return true;
    }

    struct Ends {
        Vector<F8> normals[2];
        F8 least;
    };

    // Where faces end along their longer diagonal, as the light sees it. The edges of one that is narrow from
    // there nearly lie on one line, and with the gap they meet far beyond it: its shadow would have a thorn.
    Ends findEnds(const Vector<F8> (&corners)[4]) const
    {
        const Vector<F8> towards = normalised(corners[0] + corners[2]);
        const auto across = [&](const Vector<F8>& way) { return way - towards * dot(way, towards); };
        const Vector<F8> first = across(corners[2] - corners[0]), second = across(corners[3] - corners[1]);
        const I8 isFirst = dot(first, first) > dot(second, second);
        const Vector<F8> along{isFirst ? first.x : second.x, isFirst ? first.y : second.y,
                               isFirst ? first.z : second.z};
        F8 low = all(1e30f), high = all(-1e30f);
        I8 areAhead = allInts(-1); // of a large face beside the light, some corners may not be
        for (const Vector<F8>& corner : corners) {
            const F8 ahead = dot(corner, towards), place = dot(corner, along) / ahead;
            areAhead &= ahead > 0.0f;
            low = min(place, low);
            high = max(place, high);
        }
        constexpr float Rounding = 8; // gaps
        return {{along - towards * low, towards * high - along},
                areAhead ? reach(along) * (-Rounding * receiver_.gap()) : all(-1e38f)};
    }

    // Of faces, and multiplied by the length of the normal, as the distances of planes are here.
    static F8 findWidths(const Vector<F8> (&corners)[4], const Vector<F8>& normal)
    {
        const Vector<F8> first = corners[2] - corners[0], second = corners[3] - corners[1];
        return dot(normal, normal) / sqrt(max(max(dot(first, first), dot(second, second)), all(1e-30f)));
    }

    const ShadowCasters& casters_;
    const float (&light_)[3];
    Receiver& receiver_;
    const Shaft shaft_;

    // Of the shape that is looked at.
    float origin_[3];
    alignas(32) float points_[3][TileMemory::MostPoints];
};

} // namespace qorin::QORIN_LEVEL
