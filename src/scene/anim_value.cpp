#include "scene/anim_value.h"

#include "scene/qor_animation.h"
#include "scene/store.h"

#include <cmath>

namespace qorin {

AnimTrack::AnimTrack(QorAnimation& animation, AnimValue& value)
    : AnimCurve{value.get(), {}},
      value_(value),
      animation_(&animation),
      place_(animation.tracks_.insert(animation.tracks_.end(), this))
{
    animation.touch();
}

AnimTrack::~AnimTrack() { animation_->tracks_.erase(place_); }

std::uint64_t AnimTrack::drawOrder()
{
    static std::uint64_t last = 0;
    return ++last;
}

void AnimTrack::setCurve(AnimCurve curve)
{
    static_cast<AnimCurve&>(*this) = std::move(curve);
    value_.trackChanged();
}

void AnimTrack::setOrder(std::uint64_t order)
{
    std::list<AnimTrack*>& all = animation_->tracks_;
    order_ = order;
    auto next = all.end();
    while (next != all.begin() && (*std::prev(next) == this || (*std::prev(next))->order_ > order))
        --next;
    if (next != place_)
        all.splice(next, all, place_);
}

Vect3 AnimCurve::valueAt(double frame) const
{
    const auto later = keys.upper_bound(static_cast<int>(std::floor(frame)));
    const bool hasEarlier = later != keys.begin();
    const int baseFrame = hasEarlier ? std::prev(later)->first : 0;
    const Vect3& base = hasEarlier ? std::prev(later)->second : restValue;
    if (later == keys.end() || later->first <= baseFrame)
        return base;
    const double part = (frame - baseFrame) / (later->first - baseFrame);
    return base + static_cast<float>(part) * (later->second - base);
}

bool AnimValue::set(const Vect3& value)
{
    if (!store(value_, value))
        return false;
    if (owner_)
        owner_->animatedValueChanged();
    return true;
}

bool AnimValue::setWithRest(const Vect3& value)
{
    const bool isAtRest = track_ && track_->restValue == value_;
    const bool changed = set(value);
    if (isAtRest)
        track_->restValue = value_; // its owner has heard of the change
    return changed;
}

AnimTrack& AnimValue::trackIn(QorAnimation& animation)
{
    if (!track_) {
        track_ = std::make_unique<AnimTrack>(animation, *this);
        trackChanged();
    }
    return *track_;
}

void AnimValue::removeTrack()
{
    track_.reset();
    trackChanged();
}

} // namespace qorin
