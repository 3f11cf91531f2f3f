#include "pictures/video_player.h"

#include "core/wake.h"

#include <utility>

namespace qorin {

// The first frame comes when the video begins. Before that, only its file is looked at.
VideoPlayer::VideoPlayer(VideoData file) : file_(std::move(file)) { file_->check(); }

VideoPlayer::~VideoPlayer() { stop(DoIt); }

bool VideoPlayer::play(Mode mode)
{
    if (state_ == State::Playing || mode == OnlyAsk)
        return state_ != State::Playing;
    state_ = State::Playing;
    update();
    return true;
}

bool VideoPlayer::pause(Mode mode)
{
    if (state_ != State::Playing || mode == OnlyAsk)
        return state_ == State::Playing;
    state_ = State::Paused;
    update();
    return true;
}

bool VideoPlayer::stop(Mode mode)
{
    if (state_ == State::Stopped || mode == OnlyAsk)
        return state_ != State::Stopped;
    state_ = State::Stopped;
    place_ = {};
    playback_.reset(); // before the threads, which may wait for its end
    motion_.reset();
    return true;
}

void VideoPlayer::restart()
{
    const bool goesOn =
        repeat_ && playback_->getShown().place.frames > 0; // else it would end at once, over and over again
    stop(DoIt);
    if (goesOn)
        play(DoIt);
}

std::shared_ptr<PictureMips> VideoPlayer::takeFrame()
{
    update();
    if (!playback_)
        return nullptr;
    const bool hasEnded = motion_ && playback_->hasEnded(); // asked first: the last frame may come now
    const auto [frame, place] = playback_->getShown();
    if (!frame || frame == frame_ || (!motion_ && place != place_)) {
        if (hasEnded)
            restart();
        return nullptr;
    }
    place_ = place;
    return frame_ = frame;
}

bool VideoPlayer::awaitsFrame() const
{
    return !frame_ && isSeenPlaying() && !(playback_ && playback_->staysEmpty());
}

void VideoPlayer::appear() noexcept
{
    if (!hasAppeared_ && !hasAppeared_.exchange(true))
        wakePlayers();
}

void VideoPlayer::setScreen(bool isThere)
{
    hasScreen_ = isThere;
    update();
}

void VideoPlayer::update()
{
    const bool moves = isSeenPlaying();
    if (moves && !motion_) {
        playback_ = VideoPlayback::join(file_, place_);
        motion_ = playback_->move();
    } else if (!moves && motion_) {
        place_ = playback_->getShown().place;
        motion_.reset();
    } else if (!motion_ && playback_ && !playback_->isAt(place_)) {
        playback_ = VideoPlayback::join(file_, place_); // the others have gone on
        playback_->prepare();
    }
}

} // namespace qorin
