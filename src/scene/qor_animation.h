// The keyframe animation of a universe. While it records, a value that is set gets a key at the current
// frame, and the scene shows what the keys say there. Otherwise it shows all values at rest, and setting one
// changes its rest.
#pragma once

#include "scene/anim_value.h"
#include "scene/refresher.h"

#include <list>
#include <optional>

namespace qorin {

class QorAnimation : public Refresher {
public:
    static constexpr int LastPossibleFrame = 1000000000;

    explicit QorAnimation(Refresher& universe) { setParent(&universe); }
    ~QorAnimation() override;

    bool isRecording() const { return recording_; }
    int getFirstFrame() const { return firstFrame_; }
    int getLastFrame() const { return lastFrame_; }
    int getCurrentFrame() const { return currentFrame_; }
    float getFrameRate() const { return frameRate_; } // frames a second
    bool isFixedTimeStep() const { return fixedTimeStep_; }

    void setRecording(bool recording);
    // The first frame pushes the last one along, and the other way round.
    void setFirstFrame(int frame);
    void setLastFrame(int frame);
    void setFrameRate(float rate);
    void setFixedTimeStep(bool fixed);

    // Whether this records, and where it stands.
    void takeMode(const QorAnimation& other);

    // Those below answer whether something changes. With OnlyAsk nothing does, and the answer is whether it
    // would.
    enum Mode { DoIt, OnlyAsk };
    bool setCurrentFrame(int frame, Mode mode = DoIt);
    bool goToFirstKey(Mode mode = DoIt);
    bool goToPreviousKey(Mode mode = DoIt);
    bool goToNextKey(Mode mode = DoIt);
    bool goToLastKey(Mode mode = DoIt);
    bool deleteKeysAtCurrentFrame(Mode mode = DoIt);

    bool hasTracks() const { return !tracks_.empty(); }
    // In the order in which the values were first animated.
    const std::list<AnimTrack*>& getTracks() const { return tracks_; }

    // Every change of an animated value by a user or a statement comes through here. The first key that a
    // track gets at a later frame needs one at frame 0 to start from: `initial`, or else the value at rest.
    bool setAnimatedValue(AnimValue& value, const Vect3& newValue, const std::optional<Vect3>& initial = {});

    // Shows every animated value as it is at this time, for a playback. The current frame stays.
    void showFrame(double frame);

    // Back to what the current frame or the rest values say.
    void refreshAll();

    // The tracks of a universe that is merged into this one. The last frame comes to lie behind all their
    // keys.
    void adoptTracks(QorAnimation& from);

private:
    friend class AnimTrack;

    // The frames of all tracks that `frameOf` finds one in are compared by `isBetter`; the best one is gone
    // to.
    template <class FrameOf, class IsBetter>
    bool goToKey(FrameOf frameOf, IsBetter isBetter, Mode mode);

    std::list<AnimTrack*> tracks_;
    int firstFrame_ = 0, lastFrame_ = 0, currentFrame_ = 0;
    float frameRate_ = 30;
    bool recording_ = false;
    bool fixedTimeStep_ = false;
};

} // namespace qorin
