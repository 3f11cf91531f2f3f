#include "scene/moved_keys.h"

#include "scene/qor_animation.h"
#include "scene/rotation.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>
#include <vector>

namespace qorin {

namespace {

using Part = Vect3 Placement::*;

struct Moment {
    int frame;
    Placement place;
};

float largestOf(const Vect3& v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

// How a value goes through the moments of its thing, with as few keys as show it.
class Curve {
public:
    // Begins with the keys that the value has had.
    Curve(const std::vector<Moment>& moments, Part part, const Vect3& restValue, const AnimTrack* track)
        : moments_(moments),
          part_(part),
          curve_{restValue, {}}
    {
        // Less than anybody sees, and more than rounding makes.
        float largest = part == &Placement::orientation ? 1 : 0;
        for (const Moment& moment : moments) {
            largest = std::max(largest, largestOf(moment.place.*part));
            if (track && track->keys.contains(moment.frame))
                addKey(moment);
        }
        tolerance_ = 1e-5f * largest;
    }

    AnimCurve make()
    {
        // What stands still needs one key at most.
        for (const Moment* const end : {&moments_.front(), &moments_.back()}) {
            if (isShown())
                return std::move(curve_);
            addKey(*end);
        }
        for (std::size_t from = 0, to = 1; to < moments_.size(); ++to)
            if (curve_.keys.contains(moments_[to].frame))
                addBends(std::exchange(from, to), to);
        return std::move(curve_);
    }

private:
    bool isShown() const
    {
        return std::all_of(moments_.begin(), moments_.end(), [&](const Moment& moment) {
            return largestOf(moment.place.*part_ - curve_.valueAt(moment.frame)) <= tolerance_;
        });
    }

    void addKey(const Moment& moment) { curve_.keys.emplace(moment.frame, moment.place.*part_); }

    // Halfway between two keys, and so on, until straight lines will do.
    void addBends(std::size_t from, std::size_t to)
    {
        const Moment &first = moments_[from], &last = moments_[to];
        const Vect3 way = last.place.*part_ - first.place.*part_;
        const auto isOnLine = [&](const Moment& moment) {
            const float time =
                static_cast<float>(moment.frame - first.frame) / static_cast<float>(last.frame - first.frame);
            return largestOf(moment.place.*part_ - first.place.*part_ - way * time) <= tolerance_;
        };
        if (std::all_of(&first, &last, isOnLine))
            return;
        const std::size_t middle = (from + to) / 2;
        addKey(moments_[middle]);
        addBends(from, middle);
        addBends(middle, to);
    }

    const std::vector<Moment>& moments_;
    const Part part_;
    AnimCurve curve_;
    float tolerance_;
};

struct AnimatedPart {
    AnimValue& value;
    Part part;
};

std::array<AnimatedPart, 3> partsOf(const AnimatedPlacement& place)
{
    return {{{place.position, &Placement::position},
             {place.orientation, &Placement::orientation},
             {place.scales, &Placement::scales}}};
}

template <class ValueOf>
Placement placementBy(const AnimatedPlacement& place, ValueOf valueOf)
{
    Placement result = place.get();
    for (const AnimatedPart& animated : partsOf(place))
        if (const AnimTrack* const track = animated.value.getTrack())
            result.*animated.part = valueOf(*track);
    return result;
}

// What changes at all frames with keys, and where the thing turns, at those between them, too.
std::vector<Moment> changeMoments(const AnimatedPlacement& place, const PlacementChange& change,
                                  const WorkLimit* limit)
{
    std::set<int> frames{0};
    for (const AnimatedPart& animated : partsOf(place))
        if (const AnimTrack* const track = animated.value.getTrack())
            for (const auto& [frame, value] : track->keys)
                frames.insert(frame);

    // A file may say that a turn takes a year.
    constexpr int MostBetween = 10000;
    const int step = 1 + *frames.rbegin() / MostBetween;
    std::vector<Moment> moments;
    Placement last;
    const auto placeAt = [&](int frame) {
        return placementBy(place, [frame](const AnimTrack& track) { return track.valueAt(frame); });
    };
    const auto add = [&](int frame) {
        const Placement old = placeAt(frame);
        Placement changed = change(old);
        if (!moments.empty())
            changed.orientation = nearestFrameAngles(
                changed.orientation, moments.back().place.orientation + old.orientation - last.orientation);
        moments.push_back({frame, changed});
        last = old;
    };
    for (const int frame : frames) {
        if (limit && !moments.empty() && placeAt(frame).orientation != last.orientation)
            for (int between = moments.back().frame + step; between < frame && !limit->isOver();
                 between += step)
                add(between);
        add(frame);
    }
    return moments;
}

} // namespace

void changeWithKeys(const AnimatedPlacement& place, QorAnimation& animation, const PlacementChange& change,
                    const PlacementChange& changeAtRest, const WorkLimit* limit)
{
    Placement shown = change(place.get());
    if (place.hasKeys()) {
        const Placement rest = changeAtRest(placementBy(place, std::mem_fn(&AnimTrack::restValue)));
        const std::vector<Moment> moments = changeMoments(place, change, limit);
        for (const auto& [value, part] : partsOf(place)) {
            AnimCurve curve = Curve(moments, part, rest.*part, value.getTrack()).make();
            if (value.getTrack() || !curve.keys.empty())
                value.trackIn(animation).setCurve(std::move(curve));
        }
        animation.touch();
        if (const AnimTrack* const turns = place.orientation.getTrack(); turns && animation.isRecording())
            shown.orientation =
                nearestFrameAngles(shown.orientation, turns->valueAt(animation.getCurrentFrame()));
    }
    for (const auto& [value, part] : partsOf(place))
        value.set(shown.*part);
}

Vect3 Movement::turned(const Vect3& frameAngles) const
{
    return isTurn() ? frameMatrixToEuler(eulerToFrameMatrix(frameAngles) * turn) : frameAngles;
}

Movement quarterTurn(int axis)
{
    const int next = (axis + 1) % 3, last = (axis + 2) % 3;
    Movement movement;
    std::swap(movement.turn[next], movement.turn[last]);
    movement.turn[last] = -movement.turn[last];
    return movement;
}

} // namespace qorin
