#include "render/kernels/blocks.h"
#include "render/kernels/real_light.h"
#include "render/kernels/shadow_rays.h"

namespace qorin::QORIN_LEVEL {

namespace {

class ShadowFinder {
public:
    ShadowFinder(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& asked, Visibility& visibility)
        : casters_(frame.realLights->casters),
          own_(*block.shape),
          isCurved_(block.isCurved),
          light_(light),
          groupCount_(block.laneCount / 8),
          rays_(casters_, light, block, asked),
          visibility_(visibility)
    {
        for (int i = 0; i < block.laneCount; i += 8) {
            store(visibility.r + i, visibility.g + i, visibility.b + i, {all(1), all(1), all(1)});
            const int group = i / 8;
            const Vector<F8> normal = load(block.normalX + i, block.normalY + i, block.normalZ + i),
                             way = load(block.x + i, block.y + i, block.z + i) - vectorOf(light.position);
            averted_[group] = static_cast<std::uint8_t>(rays_.lit(group) & bits(dot(normal, way) > 0.0f));
            isAnyAverted_ |= averted_[group] != 0;
        }
        const float across = 1 / frame.view.focalLength;
        ownOrigin_ = turned(Vector<float>{own_.origin[0] * across, own_.origin[1] * across, own_.origin[2]} -
                                vectorOf(light.position),
                            casters_.fromCamera);
    }

    void find()
    {
        CasterSearch<ShadowFinder>(casters_, light_, *this).search();
        finish();
    }

    bool findDark(const SampleSet& asked, SampleSet& dark)
    {
        CasterSearch<ShadowFinder>(casters_, light_, *this).search();
        for (int group = 0; group < groupCount_; ++group)
            dark[group] = static_cast<std::uint8_t>(asked[group] & ~rays_.lit(group));
        return !hasPassedGlass_;
    }

    // What the search asks.
    const Vector<float>& low() const { return rays_.low(); }
    const Vector<float>& high() const { return rays_.high(); }
    float slack() const { return rays_.slack(); }
    float gap() const { return rays_.gap(); }
    F8 most(const Vector<F8>& v) const { return rays_.most(v); }
    bool isOwn() const { return isOwn_; }
    bool wantsWidths() const { return isOwn_ && isCurved_ && isAnyAverted_; }
    bool isDark() const { return !rays_.isAnyLit(); }

    bool take(const PlacedShape& shape)
    {
        caster_ = &shape;
        isOwn_ = shape.mesh == own_.mesh;
        const Vector<float> way = vectorOf(shape.origin) - vectorOf(light_.scenePosition) - ownOrigin_;
        isOwn_ &= max(max(abs(way.x), abs(way.y)), abs(way.z)) <= rays_.slack();
        if (isOwn_)
            return rays_.chooseOwn(averted_);
        rays_.chooseAll();
        return true;
    }

    void enter(const ShadowFace& face, std::uint32_t number, bool looksHere)
    {
        if (!caster_->isTransparent) {
            rays_.visitCrossed(face, [&](int group, unsigned samples) {
                rays_.darken(group, findHidden(face, group, samples));
            });
            return;
        }
        FaceRun run{};
        run.shape = caster_;
        run.face = number;
        run.isBack = !looksHere;
        passGlass(face, run);
    }

private:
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
            store(glass.x + i, glass.y + i, glass.z + i, vectorOf(light_.scenePosition) + ray * share);
            store(glass.viewX + i, glass.viewY + i, glass.viewZ + i, towards);
            store(glass.normalX + i, glass.normalY + i, glass.normalZ + i,
                  Vector<F8>{} - normalised(face.plane.normal));
            store(glass.distance + i, all(0));
            store(glass.faces + i, allInts(0));
        });
        if (glass.laneCount == 0)
            return;
        hasPassedGlass_ = true;
        glass.count = glass.laneCount;
        const FrameData& glassView = *casters_.glassView;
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

    const ShadowCasters& casters_;
    const PlacedShape& own_;
    Vector<float> ownOrigin_; // as the light sees it
    const bool isCurved_;
    const RealLight& light_;
    const int groupCount_;
    ShadowRays rays_;
    Visibility& visibility_;

    // The samples that look away from the light, and get some all the same: highlights reach round edges.
    SampleSet averted_ = {};
    bool isAnyAverted_ = false;

    SampleBlock glass_; // where rays go through a face
    bool hasPassedGlass_ = false;

    const PlacedShape* caster_; // that is looked at
    bool isOwn_;                // it is the one that the samples lie on
};

} // namespace

void findShadows(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& asked, Visibility& visibility)
{
    ShadowFinder(frame, light, block, asked, visibility).find();
}

bool findDark(const FrameData& frame, const RealLight& light, const SampleBlock& block,
              const SampleSet& asked, SampleSet& dark)
{
    Visibility ofGlass;
    return ShadowFinder(frame, light, block, asked, ofGlass).findDark(asked, dark);
}

} // namespace qorin::QORIN_LEVEL
