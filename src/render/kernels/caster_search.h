// Finds the faces that stand between a light and some receiver, which says what it wants to know of them:
//
//     class Receiver {
//         const Vector<float>&low() const, &high() const; // a box around the places that are lit
//         float slack() const, gap() const;               // see ShadowRays
//         F8 most(const Vector<F8>& v) const;             // the highest product with any of the places
//         bool take(const PlacedShape& shape);            // all that follows is of this one; false for none
//         bool isOwn() const;                             // whether it is the shape that is shone on
//         bool wantsWidths() const;
//         I8 look(const Vector<F8> (&corners)[4]);        // at eight faces; which of them may count
//         void enter(const ShadowFace& face, unsigned lanes, std::uint32_t number, bool looksHere);
//         bool isDark() const; // no more shadows can be seen
//         bool narrow();       // leaves out of low, high and most what is dark by now; false for nothing new
//     };
//     CasterSearch(casters, light, receiver).search();
//
// An edge of a face spans a plane with the light, and a ray passes on one side of that or the other. All
// places are those of the scene, and planes are measured from there: a sun may be so far away that seen from
// it, things that stand side by side are one.
#pragma once

#include "render/kernels/box_shadow.h"
#include "render/kernels/shadow_limits.h"
#include "render/kernels/shadow_shaft.h"
#include "render/kernels/tile_faces.h"
#include "render/real_lights.h"

namespace qorin::QORIN_LEVEL {

// Finds the shape that a receiver lies on among those that cast shadows, which are placed by themselves.
class OwnCaster {
public:
    OwnCaster(const FrameView& view, const ShadowCasters& casters, const PlacedShape& shape)
        : across_(1 / view.focalLength),
          casters_(casters),
          shape_(shape)
    {
        const Vector<float> way = findInScene(shape.origin);
        place_ = way + vectorOf(casters.eye);
        slack_ = (reach(way) + reach(place_)) * SlackShare;
    }

    bool isIt(const PlacedShape& caster, float slack) const
    {
        const Vector<float> way = vectorOf(caster.origin) - place_;
        return caster.mesh == shape_.mesh && max(max(abs(way.x), abs(way.y)), abs(way.z)) <= slack + slack_ &&
               liesAlike(caster);
    }

private:
    // A post may go through the middle of a board, and both show the same box.
    bool liesAlike(const PlacedShape& caster) const
    {
        for (int axis = 0; axis < 3; ++axis) {
            const Vector<float> own = vectorOf(caster.axes[axis]);
            if (reach(own - findInScene(shape_.axes[axis])) > reach(own) * Alike)
                return false;
        }
        return true;
    }

    // A direction, or the way from the eye.
    Vector<float> findInScene(const float (&inPicture)[3]) const
    {
        return turned(Vector<float>{inPicture[0] * across_, inPicture[1] * across_, inPicture[2]},
                      casters_.fromCamera);
    }

    const float across_; // from the picture's space to the camera's
    const ShadowCasters& casters_;
    const PlacedShape& shape_;
    Vector<float> place_; // of its origin, in the scene
    float slack_;
};

template <class Receiver>
class CasterSearch {
public:
    CasterSearch(const ShadowCasters& casters, const RealLight& light, Receiver& receiver)
        : casters_(casters),
          light_(light.scenePosition),
          lightPlace_(vectorOf(light.scenePosition)),
          receiver_(receiver),
          shaft_(findShaft())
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
            if (narrow())
                left[0] &= shaft_.touched(boxesOf(casters_.levels[0], first[0]));
        }
    }

private:
    // What lies only before what is dark by now makes no difference any more.
    bool narrow()
    {
        if (!receiver_.narrow())
            return false;
        shaft_ = findShaft();
        return true;
    }

    Shaft findShaft() const
    {
        const Vector<float> low = receiver_.low() - lightPlace_, high = receiver_.high() - lightPlace_;
        return {low, high, receiver_.slack() + (reach(low) + reach(high)) * SlackShare};
    }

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
        if (shape.mesh->isBox && !shape.isTransparent && !receiver_.isOwn() &&
            BoxShadow(shape, *clusters, lightPlace_, receiver_).enter())
            return;
        if (shape.clusterCount == 1)
            return enterCluster(shape, *clusters);
        const Vector<float> light = findLightInMesh(shape);
        for (std::uint32_t i = 0; i < shape.clusterCount && !receiver_.isDark(); ++i) {
            if (!shape.isTwoSided && looksAway(clusters[i], light, false))
                continue;
            narrow();
            enterCluster(shape, clusters[i]);
        }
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
                          (y * shape.axes[1][part] + (z * shape.axes[2][part] + shape.origin[part])));
        }
        for (; left && !receiver_.isDark(); left &= left - 1)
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
        const F8 distance = dot(normal, corners[0] - lightPlace_);
        const I8 looksHere = shape.isMirrored ? distance < 0.0f : distance > 0.0f;
        I8 seen = shape.isTwoSided ? distance != 0.0f : looksHere;
        const F8 sign = distance > 0.0f ? all(1) : all(-1);

        const Vector<F8> away = normal * sign;
        F8 slack = reach(away) * receiver_.slack();
        if (receiver_.isOwn())
            slack = slackOnItself(reach(corners[2] - corners[0]), slack);
        const F8 least = dot(away, corners[0]) + slack;
        seen &= receiver_.most(away) > least;
        if (!bits(seen))
            return;
        seen &= receiver_.look(corners);
        const F8 widths = receiver_.wantsWidths() ? findWidths(corners, normal) : all(0);
        Vector<F8> edges[4];
        F8 slacks[4];
        for (int i = 0; i < 4 && bits(seen); ++i) {
            // Half of it is the product of the corners. Formed like this, a short edge far from the light is
            // exact enough, and two faces have the same numbers for the edge that they share.
            const Vector<F8>&from = corners[i], &to = corners[(i + 1) & 3], both = from + to;
            edges[i] = cross(both - lightPlace_ * 2.0f, to - from) * sign;
            slacks[i] =
                dot(edges[i], both) * 0.5f - (receiver_.isOwn() ? all(0) : reach(edges[i]) * receiver_.gap());
            seen &= receiver_.most(edges[i]) >= slacks[i];
        }
        if (!bits(seen))
            return;
        const Ends ends = findEnds(corners);
        for (unsigned left = bits(seen); left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            ShadowFace face;
            for (int i = 0; i < 4; ++i)
                face.edges[i] = {{edges[i].x[lane], edges[i].y[lane], edges[i].z[lane]}, slacks[i][lane]};
            for (int i = 0; i < 2; ++i)
                face.edges[4 + i] = {
                    {ends.normals[i].x[lane], ends.normals[i].y[lane], ends.normals[i].z[lane]},
                    ends.least[i][lane]};
            face.sides[0] = face.sides[1] = {{away.x[lane], away.y[lane], away.z[lane]}, least[lane]};
            face.isBox = false;
            face.width = widths[lane];
            receiver_.enter(face, 1u << lane, firstFace + static_cast<std::uint32_t>(lane),
                            looksHere[lane] != 0);
        }
    }

    struct Ends {
        Vector<F8> normals[2];
        F8 least[2];
    };

    // Where faces end along their longer diagonal, as the light sees it. The edges of one that is narrow from
    // there nearly lie on one line, and with the gap they meet far beyond it: its shadow would have a thorn.
    Ends findEnds(const Vector<F8> (&corners)[4]) const
    {
        const Vector<F8> towards = normalised(corners[0] + corners[2] - lightPlace_ * 2.0f);
        const auto across = [&](const Vector<F8>& way) { return way - towards * dot(way, towards); };
        const Vector<F8> first = across(corners[2] - corners[0]), second = across(corners[3] - corners[1]);
        const I8 isFirst = dot(first, first) > dot(second, second);
        const Vector<F8> along{isFirst ? first.x : second.x, isFirst ? first.y : second.y,
                               isFirst ? first.z : second.z};
        F8 low = all(1e30f), high = all(-1e30f);
        I8 areAhead = allInts(-1); // of a large face beside the light, some corners may not be
        for (const Vector<F8>& corner : corners) {
            const Vector<F8> ray = corner - lightPlace_;
            const F8 ahead = dot(ray, towards), place = dot(ray, along) / ahead;
            areAhead &= ahead > 0.0f;
            low = min(place, low);
            high = max(place, high);
        }
        Ends ends{{along - towards * low, towards * high - along}, {all(1e38f), all(1e38f)}};
        for (int i = 0; i < 2; ++i) {
            for (const Vector<F8>& corner : corners)
                ends.least[i] = min(dot(corner, ends.normals[i]), ends.least[i]);
            ends.least[i] =
                areAhead ? ends.least[i] - reach(along) * (GapsAtEnds * receiver_.gap()) : all(-1e38f);
        }
        return ends;
    }

    // Of faces, and multiplied by the length of the normal, as the distances of planes are here.
    static F8 findWidths(const Vector<F8> (&corners)[4], const Vector<F8>& normal)
    {
        const Vector<F8> first = corners[2] - corners[0], second = corners[3] - corners[1];
        return dot(normal, normal) / sqrt(max(max(dot(first, first), dot(second, second)), all(1e-30f)));
    }

    const ShadowCasters& casters_;
    const float (&light_)[3];
    const Vector<float> lightPlace_;
    Receiver& receiver_;
    Shaft shaft_;

    // Of the shape that is looked at.
    float origin_[3]; // seen from the light
    alignas(32) float points_[3][VisibilityMemory::MostPoints];
};

} // namespace qorin::QORIN_LEVEL
