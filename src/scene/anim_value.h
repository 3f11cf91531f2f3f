// Values that an animation can move: an instance's position, orientation and scales, a camera's place.
//
// A value is just that until it is first animated. From then on it has a track: a value at rest, and keys
// that say what it is at certain frames. Between two keys it runs in a straight line, each component for
// itself.
#pragma once

#include "core/vect_math.h"

#include <list>
#include <map>
#include <memory>

namespace qorin {

class AnimValue;
class QorAnimation;

struct AnimCurve {
    // What the value is while the animation does not show its keys, and at frame 0 when there is no key
    // there.
    Vect3 restValue;
    std::map<int, Vect3> keys; // by frame

    // After the last key the value stays there.
    Vect3 valueAt(double frame) const;

    bool operator==(const AnimCurve&) const = default;
};

class AnimTrack : public AnimCurve {
public:
    AnimTrack(QorAnimation& animation, AnimValue& value);
    AnimTrack(const AnimTrack&) = delete;
    AnimTrack& operator=(const AnimTrack&) = delete;
    ~AnimTrack();

    void setCurve(AnimCurve curve);

    // Grows from each track of an animation to the next. One that an undo brings back goes to where it was.
    std::uint64_t getOrder() const { return order_; }
    void setOrder(std::uint64_t order);

private:
    friend class QorAnimation;
    static std::uint64_t drawOrder();

    AnimValue& value_;
    QorAnimation* animation_;
    std::uint64_t order_ = drawOrder();
    std::list<AnimTrack*>::iterator place_;
};

class AnimValue {
public:
    // Told whenever the value changes, also when an animation changes it.
    class Owner {
    public:
        virtual void animatedValueChanged() = 0;
        // What it is at rest or at other frames, whatever it is now.
        virtual void trackChanged() = 0;

    protected:
        ~Owner() = default;
    };

    explicit AnimValue(Owner* owner = nullptr, const Vect3& value = {}) : owner_(owner), value_(value) {}

    AnimValue(const AnimValue&) = delete;
    AnimValue& operator=(const AnimValue&) = delete;

    const Vect3& get() const { return value_; }
    const Vect3& getRest() const { return track_ ? track_->restValue : value_; }

    // Answers whether the value changed. What is no number is not taken. The value at rest stays.
    bool set(const Vect3& value);

    // For a change that no animation is told of: a value at rest comes to rest at the new one.
    bool setWithRest(const Vect3& value);

    AnimTrack* getTrack() const { return track_.get(); }
    AnimTrack& trackIn(QorAnimation& animation);
    void removeTrack();

    // For whoever has changed it.
    void trackChanged()
    {
        if (owner_)
            owner_->trackChanged();
    }

private:
    Owner* const owner_;
    Vect3 value_;
    std::unique_ptr<AnimTrack> track_;
};

} // namespace qorin
