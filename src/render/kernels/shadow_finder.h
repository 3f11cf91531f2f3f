// Finds out which samples of a shape a light does not reach.
#pragma once

#include "render/kernels/real_light.h"
#include "render/kernels/shadow_rays.h"

namespace qorin::QORIN_LEVEL {

class ShadowFinder {
public:
    // The bundles have room for all samples that come.
    ShadowFinder(const FrameData& frame, const RealLight& light, const PlacedShape& shape,
                 RayBundle* bundles);

    // Any number of blocks of the shape's samples. Only some of them may be wanted.
    void add(const SampleBlock& block, const SampleSet& wanted);

    // The samples count by group of eight, as they came. Where glass stands before any, and there is no
    // simple answer, it ends and tells so by false.
    bool search();
    unsigned lit(int group) const { return rays_.lit(group); }

    // The same for a single block, and what comes through glass.
    void find(Visibility& visibility);

    // What the search asks.
    const Vector<float>& low() const { return rays_.low(); }
    const Vector<float>& high() const { return rays_.high(); }
    float slack() const { return rays_.slack(); }
    float gap() const { return rays_.gap(); }
    F8 most(const Vector<F8>& v) const { return rays_.most(v); }
    bool isOwn() const { return isOwn_; }
    bool wantsWidths() const { return isOwn_ && isCurved_ && rays_.isAnyAverted(); }
    bool isDark() const { return hasMetGlass_ || !rays_.isAnyLit(); }
    bool narrow() { return rays_.narrow(); }
    bool take(const PlacedShape& shape);
    I8 look(const Vector<F8> (&corners)[4]) { return rays_.findReach(corners, reach_); }
    void enter(const ShadowFace& face, unsigned lanes, std::uint32_t number, bool looksHere);

private:
    unsigned findHidden(const ShadowFace& face, int group, unsigned behind) const;
    void passGlass(const ShadowFace& face, const ShadowRays::Reach& reach, const FaceRun& run);

    const ShadowCasters& casters_;
    const RealLight& light_;
    const OwnCaster own_;
    bool isCurved_ = false;
    ShadowRays rays_;
    Visibility* visibility_ = nullptr; // null where glass has no simple answer
    bool hasMetGlass_ = false;

    const PlacedShape* caster_ = nullptr; // that is looked at
    bool isOwn_ = false;                  // it is the one that the samples lie on
    ShadowRays::Reach reach_[8];          // of the faces that are
};

} // namespace qorin::QORIN_LEVEL
