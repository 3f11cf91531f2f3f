// Plays the file of a video, for a picture that takes the frames when it is drawn:
//
//     VideoPlayer player(file);
//     player.play(VideoPlayer::DoIt);
//     player.appear();                             // nothing is decoded that nobody sees
//     ...
//     if (auto frame = player.takeFrame())         // each time that there may be a new one
//
// The players (core/wake.h) are woken when there is something to take. Everything but `appear` belongs to the
// user-interface thread.
#pragma once

#include "pictures/video_playback.h"

namespace qorin {

class VideoPlayer {
public:
    // Throws an Exception when the file cannot be played.
    explicit VideoPlayer(VideoData file);
    ~VideoPlayer();

    // Each answers whether there was something to do, or would be. A video that is paused goes on with the
    // next frame, and one that was stopped begins anew.
    enum Mode { DoIt, OnlyAsk };
    bool play(Mode mode);
    bool pause(Mode mode);
    bool stop(Mode mode);

    // Whether the video begins again at its end.
    void setRepeat(bool repeat) { repeat_ = repeat; }

    // The newest frame, if it was not taken yet. Those that nobody has taken in time are lost, but for the
    // last one. A video at its end counts as playing, and does not begin again, until somebody asks here.
    std::shared_ptr<PictureMips> takeFrame();

    // Whether the video stands still since others have taken the memory for all.
    bool lacksMemory() const { return motion_ && playback_->lacksMemory(); }

    // What was taken last, or null.
    const std::shared_ptr<PictureMips>& getFrame() const { return frame_; }

    // Whether there will be a first frame to take, or is one already.
    bool awaitsFrame() const;

    // From any thread: the picture is seen. The video begins then, if it is to play.
    void appear() noexcept;
    bool hasAppeared() const { return hasAppeared_; }

    // While there is no screen for the frames, the video stands still.
    void setScreen(bool isThere);

private:
    enum class State { Stopped, Paused, Playing };

    bool isSeenPlaying() const { return state_ == State::Playing && hasAppeared_ && hasScreen_; }
    void update();
    void restart();

    const VideoData file_;
    State state_ = State::Stopped;
    VideoPlace place_;                              // of the last frame that was taken
    std::shared_ptr<VideoPlayback> playback_;       // null when nobody moves from this place
    std::shared_ptr<VideoPlayback::Motion> motion_; // null while the video stands still
    std::shared_ptr<PictureMips> frame_;
    std::atomic<bool> hasAppeared_ = false;
    bool hasScreen_ = true;
    bool repeat_ = true;
};

} // namespace qorin
