// The rays from a light to the samples of a block. The light is the origin, so an edge of a face spans a
// plane with it, and a ray passes on one side of that or the other.
#pragma once

#include "render/kernels/vectors.h"
#include "render/real_lights.h"
#include "render/sample_block.h"

namespace qorin::QORIN_LEVEL {

// Beyond is where the product with the normal comes to no less than `least`.
struct ShadowPlane {
    Vector<float> normal;
    float least;

    I8 isBeyond(const Vector<F8>& ray) const { return dot(ray, normal) >= least; }
};

// What a ray has to pass to be in the shadow of a face.
struct ShadowFace {
    ShadowPlane edges[4], plane;
};

QORIN_INLINE F8 reach(const Vector<F8>& v) { return abs(v.x) + abs(v.y) + abs(v.z); }

class ShadowRays {
public:
    static constexpr int GroupCount = SampleBlock::Most / 8;

    // `asked` has a bit for each sample, by group of eight.
    ShadowRays(const Vector<float>& light, const SampleBlock& block, const std::uint8_t (&asked)[GroupCount])
    {
        F8 farthest{};
        for (int part = 0; part < 8; ++part)
            farthest = max(addPart(light, block, asked, part), farthest);
        const float size = largest(farthest);
        slack_ = size * 2e-6f;
        gap_ = size * 1e-7f;
        low_ = {smallest(parts_.low.x), smallest(parts_.low.y), smallest(parts_.low.z)};
        high_ = {largest(parts_.high.x), largest(parts_.high.y), largest(parts_.high.z)};
    }

    // So much a ray starts off its surface: samples are where they should be but for the rounding.
    float slack() const { return slack_; }
    // So much wider faces are than they should be, for no light to shine through between things that touch.
    // More would give faces that are seen from the side long thorns.
    float gap() const { return gap_; }

    // The box around the ends of the rays.
    const Vector<float>& low() const { return low_; }
    const Vector<float>& high() const { return high_; }

    // The highest product of a vector with any ray.
    F8 most(const Vector<F8>& v) const
    {
        return max(v.x * low_.x, v.x * high_.x) + max(v.y * low_.y, v.y * high_.y) +
               max(v.z * low_.z, v.z * high_.z);
    }

    Vector<F8> ray(int group) const { return load(x_ + 8 * group, y_ + 8 * group, z_ + 8 * group); }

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
        I8 parts = parts_.areLit & (parts_.most(face.plane.normal) >= face.plane.least);
        for (const ShadowPlane& edge : face.edges)
            parts &= parts_.most(edge.normal) >= edge.least;
        for (unsigned left = bits(parts); left; left &= left - 1) {
            const int first = __builtin_ctz(left) * PartSize;
            for (int group = first; group < first + PartSize; ++group)
                if (const unsigned samples = lit_[group] ? findCrossing(face, group) : 0)
                    visit(group, samples);
        }
    }

private:
    // The samples in eight parts, so that a small face is compared with few of them.
    static constexpr int PartSize = GroupCount / 8;
    struct Parts {
        Vector<F8> low, high; // a lane for each
        I8 areLit;

        F8 most(const Vector<float>& v) const
        {
            return max(v.x * low.x, v.x * high.x) + max(v.y * low.y, v.y * high.y) +
                   max(v.z * low.z, v.z * high.z);
        }
    };

    // Answers how far away the rays and their samples are.
    F8 addPart(const Vector<float>& light, const SampleBlock& block, const std::uint8_t (&asked)[GroupCount],
               int part)
    {
        constexpr float Far = 1e30f;
        Vector<F8> low{all(Far), all(Far), all(Far)}, high = low * -1.0f;
        F8 farthest{};
        unsigned any = 0;
        for (int group = part * PartSize; group < (part + 1) * PartSize; ++group) {
            const int i = 8 * group;
            lit_[group] = i < block.laneCount ? asked[group] : 0;
            any |= lit_[group];
            if (!lit_[group])
                continue;
            const Vector<F8> place = load(block.x + i, block.y + i, block.z + i), ray = place - light;
            store(x_ + i, y_ + i, z_ + i, ray);
            const I8 counts = lanesOf(lit_[group]);
            const auto extend = [&](F8 value, F8& lowest, F8& highest) {
                lowest = counts ? min(value, lowest) : lowest;
                highest = counts ? max(value, highest) : highest;
            };
            extend(ray.x, low.x, high.x);
            extend(ray.y, low.y, high.y);
            extend(ray.z, low.z, high.z);
            farthest = counts ? max(reach(place) + reach(ray), farthest) : farthest;
        }
        parts_.areLit[part] = any ? -1 : 0;
        parts_.low.x[part] = smallest(low.x);
        parts_.low.y[part] = smallest(low.y);
        parts_.low.z[part] = smallest(low.z);
        parts_.high.x[part] = largest(high.x);
        parts_.high.y[part] = largest(high.y);
        parts_.high.z[part] = largest(high.z);
        return farthest;
    }

    unsigned findCrossing(const ShadowFace& face, int group) const
    {
        const Vector<F8> rays = ray(group);
        const unsigned between =
            bits(face.edges[0].isBeyond(rays) & face.edges[2].isBeyond(rays)) & lit_[group];
        return between ? between & bits(face.edges[1].isBeyond(rays) & face.edges[3].isBeyond(rays) &
                                        face.plane.isBeyond(rays))
                       : 0;
    }

    std::uint8_t lit_[GroupCount];
    alignas(32) SampleBlock::Values x_, y_, z_;
    Parts parts_;
    Vector<float> low_, high_;
    float slack_, gap_;
};

} // namespace qorin::QORIN_LEVEL
