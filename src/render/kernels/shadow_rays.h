// The rays from a light to the samples of a block, in the scene's own directions: see caster_search.h.
#pragma once

#include "render/kernels/caster_search.h"
#include "render/sample_block.h"

namespace qorin::QORIN_LEVEL {

class ShadowRays {
public:
    static constexpr int GroupCount = SampleBlock::Most / 8;

    // `asked` has a bit for each sample, by group of eight.
    ShadowRays(const ShadowCasters& casters, const RealLight& light, const SampleBlock& block,
               const std::uint8_t (&asked)[GroupCount])
        : casters_(casters),
          block_(block)
    {
        const Vector<float> inScene = vectorOf(light.scenePosition), inView = vectorOf(light.position);
        F8 farthest{}, highest{}; // the rays and their samples; the round surface above these
        for (int group = 0; group < GroupCount; ++group)
            lit_[group] = 8 * group < block.laneCount ? asked[group] : 0;
        onFaces_.place(lit_, [&](int i, I8 counts) {
            const Vector<F8> place = load(block.x + i, block.y + i, block.z + i),
                             ray = turned(place - inView, casters.fromCamera);
            const F8 own = reach(turned(place, casters.fromCamera)) + reach(ray + inScene) + reach(ray);
            farthest = counts ? max(own, farthest) : farthest;
            if (block.isCurved && block.isInHollow[i / 8])
                highest = max(reach(findWayToRound(i)), highest);
            return ray;
        });
        const float size = largest(farthest);
        slack_ = size * 2e-6f;
        gap_ = size * 1e-7f;
        const float height = largest(highest);
        low_ = onFaces_.low + Vector<float>{-height, -height, -height};
        high_ = onFaces_.high + Vector<float>{height, height, height};
    }

    // So much a ray starts off its surface: samples are where they should be but for the rounding.
    float slack() const { return slack_; }
    // So much wider faces are than they should be, for no light to shine through between things that touch.
    float gap() const { return gap_; }

    // The box around the ends of the rays, wherever these are.
    const Vector<float>& low() const { return low_; }
    const Vector<float>& high() const { return high_; }

    // What follows is asked of all rays.
    void chooseAll() { ends_ = &onFaces_; }

    // Or of those that the mesh may hide on which the samples lie: in its hollows, and where it looks away
    // from the light. It is drawn as if it were round, and is made of flat faces. Where the light just passes
    // over it, these would throw shadows like steps on each other, so there the rays end where the samples
    // would lie if it were round. False when there are none.
    bool chooseOwn(const std::uint8_t (&averted)[GroupCount])
    {
        ends_ = &onOwnMesh_;
        if (isOwnPlaced_)
            return isAnyOwn_;
        isOwnPlaced_ = true;
        std::uint8_t own[GroupCount];
        for (int group = 0; group < GroupCount; ++group) {
            own[group] = lit_[group] & (block_.isInHollow[group] | averted[group]);
            isAnyOwn_ |= own[group] != 0;
        }
        if (isAnyOwn_)
            onOwnMesh_.place(own, [&](int i, I8) {
                const Vector<F8> end = load(onFaces_.x + i, onFaces_.y + i, onFaces_.z + i);
                return block_.isCurved ? end + findWayToRound(i) : end;
            });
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
        return load(ends_->x + 8 * group, ends_->y + 8 * group, ends_->z + 8 * group);
    }

    // The samples of a group that get any light.
    unsigned lit(int group) const { return lit_[group]; }
    void darken(int group, unsigned samples)
    {
        lit_[group] = static_cast<std::uint8_t>(lit_[group] & ~samples);
    }
    bool isAnyLit() const
    {
        unsigned any = 0;
        for (const std::uint8_t samples : lit_)
            any |= samples;
        return any;
    }

    // Calls with each group in which rays that are still lit go through the face, and with these.
    template <class Visit>
    void visitCrossed(const ShadowFace& face, Visit visit) const
    {
        I8 parts = ends_->areLit & (ends_->most(face.plane.normal) >= face.plane.least);
        for (const ShadowPlane& edge : face.edges)
            parts &= ends_->most(edge.normal) >= edge.least;
        for (unsigned left = bits(parts); left; left &= left - 1) {
            const int first = __builtin_ctz(left) * PartSize;
            for (int group = first; group < first + PartSize; ++group)
                if (const unsigned samples = lit_[group] & ends_->samples[group])
                    if (const unsigned crossing = findCrossing(face, group, samples))
                        visit(group, crossing);
        }
    }

private:
    static constexpr int PartSize = GroupCount / 8;

    struct Ends {
        std::uint8_t samples[GroupCount]; // that have one
        alignas(32) SampleBlock::Values x, y, z;
        Vector<float> low, high;
        // The samples in eight parts, so that a small face is compared with few of them. A lane for each.
        Vector<F8> partsLow, partsHigh;
        I8 areLit;

        // `find` tells where the rays of eight samples end.
        template <class Find>
        void place(const std::uint8_t (&chosen)[GroupCount], const Find& find)
        {
            std::memcpy(samples, chosen, sizeof samples);
            for (int part = 0; part < 8; ++part)
                placePart(part, find);
            low = {smallest(partsLow.x), smallest(partsLow.y), smallest(partsLow.z)};
            high = {largest(partsHigh.x), largest(partsHigh.y), largest(partsHigh.z)};
        }

        template <class Find>
        void placePart(int part, const Find& find)
        {
            constexpr float Far = 1e30f;
            Vector<F8> lowest{all(Far), all(Far), all(Far)}, highest = lowest * -1.0f;
            unsigned any = 0;
            for (int group = part * PartSize; group < (part + 1) * PartSize; ++group) {
                any |= samples[group];
                if (!samples[group])
                    continue;
                const I8 counts = lanesOf(samples[group]);
                const Vector<F8> end = find(8 * group, counts);
                store(x + 8 * group, y + 8 * group, z + 8 * group, end);
                const auto extend = [&](F8 value, F8& least, F8& most) {
                    least = counts ? min(value, least) : least;
                    most = counts ? max(value, most) : most;
                };
                extend(end.x, lowest.x, highest.x);
                extend(end.y, lowest.y, highest.y);
                extend(end.z, lowest.z, highest.z);
            }
            areLit[part] = any ? -1 : 0;
            partsLow.x[part] = smallest(lowest.x);
            partsLow.y[part] = smallest(lowest.y);
            partsLow.z[part] = smallest(lowest.z);
            partsHigh.x[part] = largest(highest.x);
            partsHigh.y[part] = largest(highest.y);
            partsHigh.z[part] = largest(highest.z);
        }

        F8 most(const Vector<float>& v) const
        {
            return max(v.x * partsLow.x, v.x * partsHigh.x) + max(v.y * partsLow.y, v.y * partsHigh.y) +
                   max(v.z * partsLow.z, v.z * partsHigh.z);
        }
    };

    unsigned findCrossing(const ShadowFace& face, int group, unsigned samples) const
    {
        const Vector<F8> rays = ray(group);
        const unsigned between = bits(face.edges[0].isBeyond(rays) & face.edges[2].isBeyond(rays)) & samples;
        return between ? between & bits(face.edges[1].isBeyond(rays) & face.edges[3].isBeyond(rays) &
                                        face.ends[0].isBeyond(rays) & face.ends[1].isBeyond(rays) &
                                        face.plane.isBeyond(rays))
                       : 0;
    }

    Vector<F8> findWayToRound(int i) const
    {
        const I8 isInHollow = lanesOf(block_.isInHollow[i / 8]);
        const auto part = [&](const float* values) { return isInHollow ? load(values + i) : all(0); };
        return turned(Vector<F8>{part(block_.roundX), part(block_.roundY), part(block_.roundZ)},
                      casters_.fromCamera);
    }

    const ShadowCasters& casters_;
    const SampleBlock& block_;
    std::uint8_t lit_[GroupCount];
    Ends onFaces_, onOwnMesh_;
    const Ends* ends_ = &onFaces_;
    bool isOwnPlaced_ = false, isAnyOwn_ = false;
    Vector<float> low_, high_;
    float slack_, gap_;
};

} // namespace qorin::QORIN_LEVEL
