#include "render/kernels/shadow_finder.h"

#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

ShadowFinder::ShadowFinder(const FrameData& frame, const RealLight& light, const PlacedShape& shape,
                           RayBundle* bundles)
    : casters_(frame.realLights->casters),
      light_(light),
      own_(frame.view, casters_, shape),
      rays_(casters_, light, bundles)
{
}

void ShadowFinder::add(const SampleBlock& block, const SampleSet& wanted)
{
    isCurved_ |= block.isCurved;
    rays_.add(block, wanted);
}

bool ShadowFinder::search()
{
    rays_.finish();
    CasterSearch<ShadowFinder>(casters_, light_, *this).search();
    return !hasMetGlass_;
}

bool ShadowFinder::take(const PlacedShape& shape)
{
    caster_ = &shape;
    isOwn_ = own_.isIt(shape, rays_.slack());
    if (isOwn_)
        return rays_.chooseOwn();
    rays_.chooseAll();
    return true;
}

void ShadowFinder::enter(const ShadowFace& face, unsigned lanes, std::uint32_t number, bool looksHere)
{
    ShadowRays::Reach reach = reach_[__builtin_ctz(lanes)];
    for (unsigned left = lanes & (lanes - 1); left; left &= left - 1)
        for (int i = 0; i < 4; ++i)
            reach.most[i] = max(reach_[__builtin_ctz(left)].most[i], reach.most[i]);
    if (!caster_->isTransparent) {
        rays_.visitCrossed(face, reach, [&](int group, unsigned samples) {
            rays_.darken(group, findHidden(face, group, samples));
        });
        return;
    }
    if (!visibility_) {
        rays_.visitCrossed(face, reach, [&](int group, unsigned samples) {
            hasMetGlass_ |= findHidden(face, group, samples) != 0;
        });
        return;
    }
    FaceRun run{};
    run.shape = caster_;
    run.face = number;
    run.isBack = !looksHere;
    passGlass(face, reach, run);
}

// Those of the samples behind a face that it hides from the light. Where a thing is round and looks away
// from that, highlights fade, and do not end at the next face.
unsigned ShadowFinder::findHidden(const ShadowFace& face, int group, unsigned behind) const
{
    const unsigned fading = isOwn_ && isCurved_ ? behind & rays_.averted(group) : 0;
    if (!fading)
        return behind;
    constexpr float PartOfWidth = 0.5f;
    const ShadowPlane farther{face.sides[0].normal, face.sides[0].least + PartOfWidth * face.width};
    return behind & (~fading | bits(farther.isBeyond(rays_.ray(group))));
}

// Glass colours light as it colours what the eye sees through it, only that the light looks at it.
void ShadowFinder::passGlass(const ShadowFace& face, const ShadowRays::Reach& reach, const FaceRun& run)
{
    SampleBlock glass; // where rays go through the face
    glass.shape = run.shape;
    glass.laneCount = 0;
    int groups[SampleBlock::Most / 8];
    SampleSet samples;
    rays_.visitCrossed(face, reach, [&](int group, unsigned crossing) {
        const unsigned through = findHidden(face, group, crossing);
        if (!through)
            return;
        const int i = glass.laneCount;
        groups[i / 8] = group;
        samples[i / 8] = static_cast<std::uint8_t>(through);
        glass.laneCount += 8;
        // Rays beside the face may never meet its plane.
        const I8 lanes = lanesOf(through);
        const Vector<F8> place = rays_.ray(group),
                         way = Vector<F8>{} - (place - vectorOf(light_.scenePosition)),
                         towards = normalised(way);
        const auto& [normal, least] = face.sides[0];
        const F8 share = lanes ? (least - dot(place, normal)) / dot(way, normal) : all(0);
        store(glass.x + i, glass.y + i, glass.z + i, place + way * share);
        store(glass.viewX + i, glass.viewY + i, glass.viewZ + i, towards);
        store(glass.normalX + i, glass.normalY + i, glass.normalZ + i,
              Vector<F8>{} - normalised(face.sides[0].normal));
        store(glass.distance + i, all(0));
        store(glass.faces + i, allInts(0));
    });
    if (glass.laneCount == 0)
        return;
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
        dim(visibility_->r, through.r);
        dim(visibility_->g, through.g);
        dim(visibility_->b, through.b);
    }
}

void ShadowFinder::find(Visibility& visibility)
{
    visibility_ = &visibility;
    const int laneCount = rays_.laneCount();
    for (int i = 0; i < laneCount; i += 8)
        store(visibility.r + i, visibility.g + i, visibility.b + i, {all(1), all(1), all(1)});
    search();
    for (int i = 0; i < laneCount; i += 8) {
        const F8 softness = softnessOf(light_, lanesOf(rays_.averted(i / 8)));
        for (float* const channel : {visibility.r, visibility.g, visibility.b}) {
            const F8 visible = lanesOf(rays_.lit(i / 8)) ? load(channel + i) : all(0);
            store(channel + i, visible * (1.0f - softness) + softness);
        }
    }
}

void findShadows(const FrameData& frame, const RealLight& light, const SampleBlock& block,
                 const SampleSet& wanted, Visibility& visibility)
{
    RayBundle bundles[SampleBlock::Most / RayBundle::Samples];
    ShadowFinder finder(frame, light, *block.shape, bundles);
    finder.add(block, wanted);
    finder.find(visibility);
}

} // namespace qorin::QORIN_LEVEL
