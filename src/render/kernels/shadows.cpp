// Everything here lies in the camera's space, but seen from the light, which is the origin.
#include "render/kernels/blocks.h"
#include "render/kernels/real_light.h"
#include "render/kernels/shadow_rays.h"
#include "render/kernels/shadow_shaft.h"
#include "render/kernels/tile_faces.h"

namespace qorin::QORIN_LEVEL {

namespace {

class ShadowFinder {
public:
    ShadowFinder(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& asked, Visibility& visibility)
        : frame_(frame),
          own_(*block.shape),
          isCurved_(block.isCurved),
          light_(light),
          lightPlace_(vectorOf(light.position)),
          groupCount_(block.laneCount / 8),
          rays_(lightPlace_, block, asked),
          visibility_(visibility)
    {
        for (int i = 0; i < block.laneCount; i += 8) {
            store(visibility.r + i, visibility.g + i, visibility.b + i, {all(1), all(1), all(1)});
            const int group = i / 8;
            const Vector<F8> normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
            averted_[group] =
                static_cast<std::uint8_t>(rays_.lit(group) & bits(dot(normal, rays_.ray(group)) > 0.0f));
            isAnyAverted_ |= averted_[group] != 0;
        }
    }

    void find()
    {
        const ShadowCasters& casters = frame_.realLights->casters;
        const Shaft shaft(rays_.low(), rays_.high(), rays_.slack());
        // Of each level, the nodes that are still to be looked into.
        int level = casters.levelCount - 1;
        std::uint32_t first[ShadowCasters::MostLevels]{};
        unsigned left[ShadowCasters::MostLevels];
        left[level] = shaft.touched(boxesOf(casters.levels[level], 0));
        while (level < casters.levelCount) {
            if (!left[level]) {
                ++level;
                continue;
            }
            const std::uint32_t node = first[level] + static_cast<std::uint32_t>(__builtin_ctz(left[level]));
            left[level] &= left[level] - 1;
            if (level > 0) {
                first[--level] = node * 8;
                left[level] = shaft.touched(boxesOf(casters.levels[level], node * 8));
            } else if (!enterShape(*casters.shapes[node], shaft)) {
                break;
            }
        }
        finish();
    }

private:
    Boxes boxesOf(const ShadowCasters::Level& level, std::uint32_t first) const
    {
        Boxes boxes;
        for (int axis = 0; axis < 3; ++axis) {
            boxes.low[axis] = load(level.sides[0][axis] + first) - light_.position[axis];
            boxes.high[axis] = load(level.sides[1][axis] + first) - light_.position[axis];
        }
        return boxes;
    }

    // False when no sample has any light left.
    bool enterShape(const PlacedShape& shape, const Shaft& shaft)
    {
        isOwn_ = shape.mesh == own_.mesh;
        for (int axis = 0; axis < 3; ++axis) {
            origin_[axis] = shape.origin[axis] - light_.position[axis];
            const float across = axis < 2 ? frame_.view.focalLength : 1;
            isOwn_ &= abs(shape.origin[axis] - own_.origin[axis] / across) <= rays_.slack();
        }
        if (!isOwn_)
            rays_.chooseAll();
        else if (!rays_.chooseOwn(averted_))
            return true;
        const MeshCluster* const clusters = shape.mesh->clusters + shape.firstCluster;
        if (shape.clusterCount == 1) {
            enterCluster(shape, *clusters, shaft);
        } else {
            const Vector<float> light = findLightInMesh(shape);
            for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
                if (shape.isTwoSided || !looksAway(clusters[i], light, false))
                    enterCluster(shape, clusters[i], shaft);
        }
        return rays_.isAnyLit();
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
    unsigned findTouched(const PlacedShape& shape, const MeshCluster& cluster, const Shaft& shaft) const
    {
        const std::uint32_t count = (cluster.faceCount + 7) / 8;
        if (count == 1)
            return 1;
        unsigned touched = 0;
        const FaceBoxes* boxes = shape.mesh->boxes + cluster.firstBoxes;
        for (std::uint32_t first = 0; first < count; first += FaceBoxes::Count)
            touched |= shaft.touched(place(shape, *boxes++)) << first;
        return touched & ((1u << count) - 1);
    }

    void enterCluster(const PlacedShape& shape, const MeshCluster& cluster, const Shaft& shaft)
    {
        unsigned left = findTouched(shape, cluster, shaft);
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
            enterFaces(shape, cluster.firstFace + 8 * static_cast<std::uint32_t>(__builtin_ctz(left)));
    }

    // Only faces that the light sees cast a shadow, as the camera would see them from there.
    void enterFaces(const PlacedShape& shape, std::uint32_t firstFace)
    {
        Vector<F8> corners[4];
        for (int i = 0; i < 4; ++i) {
            const I8 points = loadShorts(shape.mesh->corners[i] + firstFace);
            corners[i] = {gather(points_[0], points), gather(points_[1], points), gather(points_[2], points)};
        }
        const Vector<F8> normal = cross(corners[2] - corners[0], corners[3] - corners[1]);
        const F8 distance = dot(normal, corners[0]);
        const I8 looksHere = shape.isMirrored ? distance < 0.0f : distance > 0.0f;
        I8 seen = shape.isTwoSided ? distance != 0.0f : looksHere;
        const F8 sign = distance > 0.0f ? all(1) : all(-1);

        const Vector<F8> away = normal * sign;
        const F8 least = distance * sign + reach(away) * rays_.slack();
        seen &= rays_.most(away) > least;
        const F8 widths = isOwn_ && isCurved_ && isAnyAverted_ ? findWidths(corners, normal) : all(0);
        Vector<F8> edges[4];
        F8 slacks[4];
        for (int i = 0; i < 4 && bits(seen); ++i) {
            // Half of it is the product of the corners. Formed like this, a short edge far from the light is
            // exact enough, and two faces have the same numbers for the edge that they share.
            const Vector<F8>&from = corners[i], &to = corners[(i + 1) & 3];
            edges[i] = cross(from + to, to - from) * sign;
            slacks[i] = isOwn_ ? all(0) : reach(edges[i]) * -rays_.gap();
            seen &= rays_.most(edges[i]) >= slacks[i];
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
                face.ends[i] = {{ends.normals[i].x[lane], ends.normals[i].y[lane], ends.normals[i].z[lane]},
                                ends.least[lane]};
            face.plane = {{away.x[lane], away.y[lane], away.z[lane]}, least[lane]};
            face.width = widths[lane];
            if (!shape.isTransparent) {
                rays_.visitCrossed(face, [&](int group, unsigned samples) {
                    rays_.darken(group, findHidden(face, group, samples));
                });
                continue;
            }
            FaceRun run{};
            run.shape = &shape;
            run.face = firstFace + static_cast<std::uint32_t>(lane);
            run.isBack = !looksHere[lane];
            passGlass(face, run);
        }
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
                areAhead ? reach(along) * (-Rounding * rays_.gap()) : all(-1e38f)};
    }

    // Of faces, and multiplied by the length of the normal, as the distances of planes are here.
    static F8 findWidths(const Vector<F8> (&corners)[4], const Vector<F8>& normal)
    {
        const Vector<F8> first = corners[2] - corners[0], second = corners[3] - corners[1];
        return dot(normal, normal) / sqrt(max(max(dot(first, first), dot(second, second)), all(1e-30f)));
    }

    // Those of the samples behind a face that it hides from the light. Where a thing is round and looks away
    // from that, highlights fade, and do not end at the next face.
    unsigned findHidden(const ShadowFace& face, int group, unsigned behind) const
    {
        const unsigned fading = isOwn_ && isCurved_ ? behind & averted_[group] : 0;
        if (!fading)
            return behind;
        constexpr float PartOfWidth = 0.5f;
        const ShadowPlane farther{face.plane.normal, face.plane.least + PartOfWidth * face.width};
        return behind & (~fading | bits(farther.isBeyond(rays_.ray(group))));
    }

    // Glass colours light as it colours what the eye sees through it, only that the light looks at it.
    void passGlass(const ShadowFace& face, const FaceRun& run)
    {
        SampleBlock& glass = glass_;
        glass.shape = run.shape;
        glass.laneCount = 0;
        int groups[SampleBlock::Most / 8];
        SampleSet samples;
        rays_.visitCrossed(face, [&](int group, unsigned crossing) {
            const unsigned through = findHidden(face, group, crossing);
            if (!through)
                return;
            const int i = glass.laneCount;
            groups[i / 8] = group;
            samples[i / 8] = static_cast<std::uint8_t>(through);
            glass.laneCount += 8;
            // Rays beside the face may never meet its plane.
            const I8 lanes = lanesOf(through);
            const Vector<F8> ray = rays_.ray(group), towards = normalised(ray * -1.0f);
            const F8 share = lanes ? face.plane.least / dot(ray, face.plane.normal) : all(0);
            store(glass.x + i, glass.y + i, glass.z + i, lightPlace_ + ray * share);
            store(glass.viewX + i, glass.viewY + i, glass.viewZ + i, towards);
            store(glass.normalX + i, glass.normalY + i, glass.normalZ + i,
                  Vector<F8>{} - normalised(face.plane.normal));
            store(glass.distance + i, all(0));
            store(glass.faces + i, allInts(0));
        });
        if (glass.laneCount == 0)
            return;
        glass.count = glass.laneCount;
        const FrameData& glassView = *frame_.realLights->casters.glassView;
        findCornerValues(glassView, &run, glass);
        colorSurface(glassView, glass);
        Visibility through;
        findTransmission(glassView, glass, through.r, through.g, through.b);
        for (int i = 0; i < glass.laneCount; i += 8) {
            const I8 lanes = lanesOf(samples[i / 8]);
            const int to = 8 * groups[i / 8];
            const auto dim = [&](float* visible, const float* share) {
                store(visible + to, load(visible + to) * (lanes ? load(share + i) : all(1)));
            };
            dim(visibility_.r, through.r);
            dim(visibility_.g, through.g);
            dim(visibility_.b, through.b);
        }
    }

    // Soft light reaches into shadows, but not round the edges of things.
    void finish()
    {
        for (int group = 0; group < groupCount_; ++group) {
            const F8 softness = lanesOf(averted_[group]) ? all(0) : all(light_.softness);
            for (float* const channel : {visibility_.r, visibility_.g, visibility_.b}) {
                const F8 visible = lanesOf(rays_.lit(group)) ? load(channel + 8 * group) : all(0);
                store(channel + 8 * group, visible * (1.0f - softness) + softness);
            }
        }
    }

    const FrameData& frame_;
    const PlacedShape& own_;
    const bool isCurved_;
    const RealLight& light_;
    const Vector<float> lightPlace_;
    const int groupCount_;
    ShadowRays rays_;
    Visibility& visibility_;

    // The samples that look away from the light, and get some all the same: highlights reach round edges.
    SampleSet averted_ = {};
    bool isAnyAverted_ = false;

    SampleBlock glass_; // where rays go through a face

    // Of the shape that is looked at.
    float origin_[3];
    bool isOwn_; // it is the one that the samples lie on
    alignas(32) float points_[3][TileMemory::MostPoints];
};

} // namespace

void findShadows(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& asked, Visibility& visibility)
{
    ShadowFinder(frame, light, block, asked, visibility).find();
}

} // namespace qorin::QORIN_LEVEL
