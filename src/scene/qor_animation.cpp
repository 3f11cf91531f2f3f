#include "scene/qor_animation.h"

#include <algorithm>
#include <functional>

namespace qorin {

namespace {

int possibleFrame(int frame) { return std::clamp(frame, 0, QorAnimation::LastPossibleFrame); }

} // namespace

QorAnimation::~QorAnimation()
{
    // Usually the values have gone first. What is left of a merged universe may stay a while longer.
    while (!tracks_.empty())
        tracks_.front()->value_.removeTrack();
}

void QorAnimation::setRecording(bool recording)
{
    if (set(recording_, recording))
        refreshAll();
}

void QorAnimation::setFirstFrame(int frame)
{
    set(firstFrame_, possibleFrame(frame));
    lastFrame_ = std::max(lastFrame_, firstFrame_);
}

void QorAnimation::setLastFrame(int frame)
{
    set(lastFrame_, possibleFrame(frame));
    firstFrame_ = std::min(firstFrame_, lastFrame_);
}

void QorAnimation::setFrameRate(float rate) { set(frameRate_, std::clamp(rate, 1e-6f, 1e6f)); }

void QorAnimation::setFixedTimeStep(bool fixed) { set(fixedTimeStep_, fixed); }

void QorAnimation::takeMode(const QorAnimation& other)
{
    recording_ = other.recording_;
    currentFrame_ = other.currentFrame_;
    refreshAll();
}

bool QorAnimation::setCurrentFrame(int frame, Mode mode)
{
    frame = possibleFrame(frame);
    if (frame == currentFrame_)
        return false;
    if (mode == DoIt) {
        set(currentFrame_, frame);
        refreshAll();
    }
    return true;
}

template <class FrameOf, class IsBetter>
bool QorAnimation::goToKey(FrameOf frameOf, IsBetter isBetter, Mode mode)
{
    std::optional<int> best;
    for (const AnimTrack* track : tracks_) {
        const std::optional<int> frame = frameOf(track->keys);
        if (frame && (!best || isBetter(*frame, *best)))
            best = frame;
    }
    return best && setCurrentFrame(*best, mode);
}

namespace {

using Keys = std::map<int, Vect3>;

std::optional<int> frameAt(const Keys& keys, Keys::const_iterator key)
{
    return key == keys.end() ? std::nullopt : std::optional(key->first);
}

std::optional<int> frameBefore(const Keys& keys, Keys::const_iterator key)
{
    return key == keys.begin() ? std::nullopt : std::optional(std::prev(key)->first);
}

} // namespace

bool QorAnimation::goToFirstKey(Mode mode)
{
    return goToKey([](const Keys& keys) { return frameAt(keys, keys.begin()); }, std::less<>(), mode);
}

bool QorAnimation::goToPreviousKey(Mode mode)
{
    const auto previous = [this](const Keys& keys) {
        return frameBefore(keys, keys.lower_bound(currentFrame_));
    };
    return goToKey(previous, std::greater<>(), mode);
}

bool QorAnimation::goToNextKey(Mode mode)
{
    const auto next = [this](const Keys& keys) { return frameAt(keys, keys.upper_bound(currentFrame_)); };
    return goToKey(next, std::less<>(), mode);
}

bool QorAnimation::goToLastKey(Mode mode)
{
    return goToKey([](const Keys& keys) { return frameBefore(keys, keys.end()); }, std::greater<>(), mode);
}

bool QorAnimation::deleteKeysAtCurrentFrame(Mode mode)
{
    bool found = false;
    for (AnimTrack* track : tracks_) {
        if (!track->keys.contains(currentFrame_))
            continue;
        found = true;
        if (mode == OnlyAsk)
            break;
        track->keys.erase(currentFrame_);
        track->value_.trackChanged();
    }
    if (found && mode == DoIt) {
        touch();
        refreshAll();
    }
    return found;
}

bool QorAnimation::setAnimatedValue(AnimValue& value, const Vect3& newValue,
                                    const std::optional<Vect3>& initial)
{
    if (!recording_) {
        const bool changed = value.set(newValue);
        if (value.getTrack()) {
            value.getTrack()->restValue = value.get();
            value.trackChanged();
        }
        return changed;
    }
    AnimTrack& track = value.trackIn(*this);
    const bool changed = value.set(newValue);
    if (track.keys.insert_or_assign(currentFrame_, value.get()).second)
        lastFrame_ = std::max(lastFrame_, currentFrame_);
    track.keys.try_emplace(0, initial.value_or(track.restValue));
    value.trackChanged();
    touch();
    return changed;
}

void QorAnimation::showFrame(double frame)
{
    for (AnimTrack* track : tracks_)
        track->value_.set(track->valueAt(frame));
}

void QorAnimation::refreshAll()
{
    for (AnimTrack* track : tracks_)
        track->value_.set(recording_ ? track->valueAt(currentFrame_) : track->restValue);
}

void QorAnimation::adoptTracks(QorAnimation& from)
{
    for (AnimTrack* track : from.tracks_) {
        track->animation_ = this;
        track->order_ = AnimTrack::drawOrder();
        if (!track->keys.empty())
            setLastFrame(std::max(lastFrame_, track->keys.rbegin()->first));
    }
    tracks_.splice(tracks_.end(), from.tracks_);
    refreshAll();
}

} // namespace qorin
