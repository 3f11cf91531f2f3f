// The rays from a light to samples, in the scene's own directions: see caster_search.h. There may be any
// number of them, and most faces throw their shadow on few. So rays lie in bundles, and each bundle and each
// group of eight in it has a rectangle in which the light sees it.
//
//     ShadowRays rays(casters, light, bundles);  // room for them
//     rays.add(block, wanted);                    // for each block of samples
//     rays.finish();
//     rays.visitCrossed(face, [](int group, unsigned samples) { ... });
#pragma once

#include "render/kernels/caster_search.h"
#include "render/sample_block.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

class ShadowRays {
public:
    // What the light sees of samples has four sides: the least x, -x, y and -y in a plane before it. A face
    // may touch only those of which none is more than it says here.
    struct alignas(16) Reach {
        float most[4];
    };

    ShadowRays(const ShadowCasters& casters, const RealLight& light, RayBundle* bundles)
        : casters_(casters),
          inScene_(vectorOf(light.scenePosition)),
          inView_(vectorOf(light.position)),
          bundles_(bundles)
    {
    }

    // `wanted` has a bit for each sample, by group of eight.
    void add(const SampleBlock& block, const std::uint8_t (&wanted)[SampleBlock::Most / 8])
    {
        isCurved_ |= block.isCurved;
        for (int i = 0; i < block.laneCount; i += 8)
            addGroup(block, i, wanted[i / 8]);
    }

    // No more rays come.
    void finish()
    {
        for (int i = groupCount_; i & 7; ++i)
            bundleOf(i).lit[i & 7] = bundleOf(i).own[i & 7] = 0;
        bundleCount_ = (groupCount_ + 7) / 8;
        measuredCount_ = litCount_;
        slack_ = largest(farthest_) * SlackShare;
        gap_ = largest(farthest_) * GapShare;
        all_.finish();
        own_.finish();
        ends_ = &all_;
        aim();
        for (int i = bundleCount_; i & 7; ++i)
            for (float(&sides)[MostBundles] : sides_)
                sides[i] = Nowhere;
        measure();
    }

    int laneCount() const { return 8 * groupCount_; }

    // So much a ray starts off its surface: samples are where they should be but for the rounding.
    float slack() const { return slack_; }
    // So much wider faces are than they should be, for no light to shine through between things that touch.
    float gap() const { return gap_; }

    // The box around the ends of the rays, wherever these are.
    const Vector<float>& low() const { return all_.low; }
    const Vector<float>& high() const { return all_.high; }

    // What follows is asked of all rays.
    void chooseAll()
    {
        isOwn_ = false;
        ends_ = &all_;
    }

    // Or of those that the mesh may hide on which the samples lie: in its hollows, and where it looks away
    // from the light. It is drawn as if it were round, and is made of flat faces. Where the light just passes
    // over it, these would throw shadows like steps on each other, so there the rays end where the samples
    // would lie if it were round. False when there are none.
    bool chooseOwn()
    {
        isOwn_ = true;
        ends_ = &own_;
        return isAnyOwn_;
    }

    // The highest product of a vector with any ray.
    F8 most(const Vector<F8>& v) const
    {
        const Vector<float>&low = ends_->low, &high = ends_->high;
        return max(v.x * low.x, v.x * high.x) + max(v.y * low.y, v.y * high.y) +
               max(v.z * low.z, v.z * high.z);
    }

    Vector<F8> ray(int group) const
    {
        const RayBundle& bundle = bundleOf(group);
        const int i = 8 * (group & 7);
        return isOwn_ ? load(bundle.ownX + i, bundle.ownY + i, bundle.ownZ + i)
                      : load(bundle.x + i, bundle.y + i, bundle.z + i);
    }

    // The samples of a group that get any light.
    unsigned lit(int group) const { return bundleOf(group).lit[group & 7]; }
    // And those that look away from it, and get some all the same: highlights reach round edges.
    unsigned averted(int group) const { return bundleOf(group).averted[group & 7]; }
    bool isAnyAverted() const { return isAnyAverted_; }

    void darken(int group, unsigned samples)
    {
        std::uint8_t& lit = bundleOf(group).lit[group & 7];
        litCount_ -= __builtin_popcount(lit & samples);
        lit = static_cast<std::uint8_t>(lit & ~samples);
    }
    bool isAnyLit() const { return litCount_ > 0; }

    // Once enough rays have become dark, the boxes around all of them go on without these. Answers whether
    // they do.
    bool narrow()
    {
        constexpr int Enough = 8; // of so many
        if (measuredCount_ - litCount_ <= measuredCount_ / Enough)
            return false;
        measuredCount_ = litCount_;
        all_ = own_ = {};
        unsigned anyOwn = 0;
        for (int group = 0; group < groupCount_; ++group) {
            const RayBundle& bundle = bundleOf(group);
            const unsigned lit = bundle.lit[group & 7], own = lit & bundle.own[group & 7];
            const int i = 8 * (group & 7);
            if (lit)
                all_.add(load(bundle.x + i, bundle.y + i, bundle.z + i), lanesOf(lit));
            if (!own)
                continue;
            anyOwn |= own;
            const Vector<F8> end = load(bundle.ownX + i, bundle.ownY + i, bundle.ownZ + i);
            own_.add(end, lanesOf(own));
            all_.add(end, lanesOf(own));
        }
        isAnyOwn_ = anyOwn != 0;
        all_.finish();
        own_.finish();
        measure();
        return true;
    }

    // Of eight faces, with room for the rounding. Answers which of them any lit ray may meet.
    I8 findReach(const Vector<F8> (&corners)[4], Reach (&found)[8]) const
    {
        F8 nearest = all(Far), left = nearest, right = nearest, low = nearest, high = nearest;
        for (const Vector<F8>& corner : corners) {
            const Vector<F8> ray = corner - inScene_;
            const F8 depth = dot(ray, ahead_), x = dot(ray, across_) / depth, y = dot(ray, upwards_) / depth;
            nearest = min(depth, nearest);
            left = min(x, left);
            right = min(-x, right);
            low = min(y, low);
            high = min(-y, high);
        }
        // A face beside the light may be anywhere.
        const F8 room = nearest > 0.0f ? roomInView(gap_, nearest) : all(Far);
        const F8 most[4]{room - right, room - left, room - high, room - low};
        toRecords({most[0], most[1], most[2], most[3]}, found[0].most, 4);
        return (most[0] >= lowest_[0]) & (most[1] >= lowest_[1]) & (most[2] >= lowest_[2]) &
               (most[3] >= lowest_[3]);
    }

    // Calls with each group in which rays that are still lit go through the face, and with these.
    template <class Visit>
    void visitCrossed(const ShadowFace& face, const Reach& reach, const Visit& visit) const
    {
        for (int first = 0; first < bundleCount_; first += 8) {
            unsigned bundles = findTouched(reach, sides_, first);
            for (; bundles; bundles &= bundles - 1) {
                const int number = first + __builtin_ctz(bundles);
                const RayBundle& bundle = bundles_[number];
                unsigned groups = findTouched(reach, bundle.sides, 0);
                for (; groups; groups &= groups - 1) {
                    const int group = __builtin_ctz(groups);
                    const unsigned samples = bundle.lit[group] & (isOwn_ ? bundle.own[group] : 0xFF);
                    if (const unsigned crossing =
                            samples ? findCrossing(face, 8 * number + group, samples) : 0)
                        visit(8 * number + group, crossing);
                }
            }
        }
    }

private:
    static constexpr float Far = 1e30f, Nowhere = 3e38f; // the side that nothing touches
    static constexpr int MostBundles = TileSize * TileSize * 4 / RayBundle::Samples;

    // A box around the ends of rays.
    struct Ends {
        Vector<F8> lows{all(Far), all(Far), all(Far)}, highs{all(-Far), all(-Far), all(-Far)};
        Vector<float> low, high;

        void add(const Vector<F8>& ends, I8 counts)
        {
            const auto extend = [&](F8 value, F8& least, F8& most) {
                least = counts ? min(value, least) : least;
                most = counts ? max(value, most) : most;
            };
            extend(ends.x, lows.x, highs.x);
            extend(ends.y, lows.y, highs.y);
            extend(ends.z, lows.z, highs.z);
        }
        void finish()
        {
            low = {smallest(lows.x), smallest(lows.y), smallest(lows.z)};
            high = {largest(highs.x), largest(highs.y), largest(highs.z)};
        }
    };

    RayBundle& bundleOf(int group) const { return bundles_[group / 8]; }

    void addGroup(const SampleBlock& block, int i, unsigned wanted)
    {
        const int group = groupCount_++, to = 8 * (group & 7);
        RayBundle& bundle = bundleOf(group);
        const I8 counts = lanesOf(wanted);
        const Vector<float> eye = vectorOf(casters_.eye);
        const Vector<F8> place = load(block.x + i, block.y + i, block.z + i), way = place - inView_,
                         fromEye = turned(place, casters_.fromCamera), ray = fromEye + eye,
                         normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
        farthest_ = counts ? max(roundedFrom(fromEye, ray, eye), farthest_) : farthest_;
        const unsigned averted = wanted & bits(dot(normal, way) > 0.0f),
                       own = wanted & (block.isInHollow[i / 8] | averted);
        bundle.lit[group & 7] = static_cast<std::uint8_t>(wanted);
        litCount_ += __builtin_popcount(wanted);
        bundle.averted[group & 7] = static_cast<std::uint8_t>(averted);
        bundle.own[group & 7] = static_cast<std::uint8_t>(own);
        isAnyAverted_ |= averted != 0;
        isAnyOwn_ |= own != 0;
        store(bundle.x + to, bundle.y + to, bundle.z + to, ray);
        all_.add(ray, counts);
        if (!own)
            return;
        const Vector<F8> end = block.isCurved ? ray + findWayToRound(block, i) : ray;
        store(bundle.ownX + to, bundle.ownY + to, bundle.ownZ + to, end);
        own_.add(end, lanesOf(own));
        all_.add(end, lanesOf(own));
    }

    Vector<F8> findWayToRound(const SampleBlock& block, int i) const
    {
        const I8 isInHollow = lanesOf(block.isInHollow[i / 8]);
        const auto part = [&](const float* values) { return isInHollow ? load(values + i) : all(0); };
        return turned(Vector<F8>{part(block.roundX), part(block.roundY), part(block.roundZ)},
                      casters_.fromCamera);
    }

    // The light looks at the middle of the rays.
    void aim()
    {
        ahead_ = normalised(all_.low + all_.high - inScene_ * 2.0f);
        const Vector<float> side = abs(ahead_.x) < 0.7f ? Vector<float>{1, 0, 0} : Vector<float>{0, 1, 0};
        across_ = normalised(cross(ahead_, side));
        upwards_ = cross(ahead_, across_);
    }

    void measure()
    {
        for (float& side : lowest_)
            side = Nowhere;
        for (int i = 0; i < bundleCount_; ++i) {
            measure(bundles_[i]);
            for (int side = 0; side < 4; ++side)
                lowest_[side] = min(sides_[side][i], lowest_[side]);
        }
    }

    void measure(RayBundle& bundle)
    {
        F8 sides[4][RayBundle::Groups];
        for (int group = 0; group < RayBundle::Groups; ++group) {
            F8 own[4]{all(Nowhere), all(Nowhere), all(Nowhere), all(Nowhere)};
            const auto extend = [&](const Vector<F8>& place, unsigned samples) {
                const Vector<F8> ray = place - inScene_;
                const F8 depth = dot(ray, ahead_), x = dot(ray, across_) / depth,
                         y = dot(ray, upwards_) / depth;
                const I8 counts = lanesOf(samples), isAhead = depth > 0.0f;
                const F8 found[4]{x, -x, y, -y};
                for (int i = 0; i < 4; ++i)
                    own[i] = counts ? min(isAhead ? found[i] : all(-Far), own[i]) : own[i];
            };
            const int i = 8 * group;
            if (bundle.lit[group])
                extend(load(bundle.x + i, bundle.y + i, bundle.z + i), bundle.lit[group]);
            if (isCurved_ && bundle.own[group])
                extend(load(bundle.ownX + i, bundle.ownY + i, bundle.ownZ + i), bundle.own[group]);
            for (int side = 0; side < 4; ++side)
                sides[side][group] = own[side];
        }
        for (int side = 0; side < 4; ++side) {
            const F8 found = smallestOfEach(sides[side]);
            store(bundle.sides[side], found);
            sides_[side][&bundle - bundles_] = smallest(found);
        }
    }

    template <int Count>
    static unsigned findTouched(const Reach& reach, const float (&sides)[4][Count], int first)
    {
        return bits((load(sides[0] + first) <= reach.most[0]) & (load(sides[1] + first) <= reach.most[1]) &
                    (load(sides[2] + first) <= reach.most[2]) & (load(sides[3] + first) <= reach.most[3]));
    }

    unsigned findCrossing(const ShadowFace& face, int group, unsigned samples) const
    {
        const Vector<F8> rays = ray(group);
        const unsigned between = bits(face.edges[0].isBeyond(rays) & face.edges[2].isBeyond(rays)) & samples;
        if (!between)
            return 0;
        I8 isBeyond = face.edges[1].isBeyond(rays) & face.edges[3].isBeyond(rays) &
                      face.edges[4].isBeyond(rays) & face.edges[5].isBeyond(rays) &
                      face.sides[0].isBeyond(rays);
        if (face.isBox)
            isBeyond &= face.sides[1].isBeyond(rays);
        return between & bits(isBeyond);
    }

    const ShadowCasters& casters_;
    const Vector<float> inScene_, inView_; // where the light is
    RayBundle* const bundles_;
    int groupCount_ = 0, bundleCount_ = 0;
    int litCount_ = 0, measuredCount_ = 0; // rays, and those that the boxes are around

    F8 farthest_{};
    float slack_ = 0, gap_ = 0;
    Ends all_, own_;
    const Ends* ends_ = &all_;
    bool isOwn_ = false, isAnyOwn_ = false, isAnyAverted_ = false, isCurved_ = false;

    Vector<float> ahead_, across_, upwards_;  // how the light looks at the rays
    alignas(32) float sides_[4][MostBundles]; // of what it sees of each bundle
    float lowest_[4];                         // and of all
};

} // namespace qorin::QORIN_LEVEL
