#include "pictures/video_player.h"

#include "core/attempt.h"
#include "core/wake.h"
#include "pictures/video_threads.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace qorin {

using namespace std::chrono_literals;

// A video on its way from the beginning to the end. One frame is shown while the next one waits for its time.
class VideoPlayer::Playback final : public SteppedWork {
public:
    explicit Playback(VideoData file) : file_(std::move(file)) {}

    std::optional<Time> step() noexcept override
    {
        std::optional<Time> next;
        attempt("A video", [&] { next = goOn(); });
        if (!next) {
            hasEnded_ = true;
            wakePlayers();
        }
        return next;
    }

    void abandon() { stop_.request_stop(); }

    std::shared_ptr<PictureMips> takeFrame()
    {
        const std::lock_guard lock(mutex_);
        return std::move(shown_);
    }

    bool hasEnded() const { return hasEnded_; }
    bool hasShown() const { return hasShown_; }

private:
    std::optional<Time> goOn()
    {
        if (!decoder_)
            decoder_.emplace(file_, stop_.get_token());
        else if (!next_)
            return std::nullopt;
        else
            show(std::exchange(next_, nullptr));
        VideoFrame frame = decoder_->read();
        if (frame.picture) {
            next_ = std::make_shared<PictureMips>(std::move(frame.picture));
            next_->buildMips(); // here it holds up nobody
        }
        return findTime(frame.sinceLast);
    }

    void show(std::shared_ptr<PictureMips> frame)
    {
        {
            const std::lock_guard lock(mutex_);
            shown_.swap(frame);
        }
        hasShown_ = true;
        wakePlayers();
    }

    // A little delay is made up for. After a longer one, or a pause, the video goes on at its usual speed.
    Time findTime(std::chrono::microseconds sinceLast)
    {
        constexpr auto ShortestPeriod = 10ms, MostToMakeUp = 100ms;
        const Time now = std::chrono::steady_clock::now();
        time_ += std::max<std::chrono::microseconds>(sinceLast, ShortestPeriod);
        if (time_ < now - MostToMakeUp)
            time_ = now;
        return time_;
    }

    const VideoData file_;
    std::stop_source stop_;
    std::optional<VideoDecoder> decoder_;
    std::shared_ptr<PictureMips> next_; // null at the end
    Time time_{};                       // of that

    std::mutex mutex_;
    std::shared_ptr<PictureMips> shown_;
    std::atomic<bool> hasEnded_ = false, hasShown_ = false;
};

// The first frame comes when the video begins. Before that, only its file is looked at.
VideoPlayer::VideoPlayer(VideoData file) : file_(std::move(file)) { const VideoDecoder check(file_); }

VideoPlayer::~VideoPlayer() { stop(DoIt); }

bool VideoPlayer::play(Mode mode)
{
    if (playback_ && !isPaused_)
        return false;
    if (mode == OnlyAsk)
        return true;
    if (!playback_)
        playback_ = std::make_unique<Playback>(file_);
    isPaused_ = false;
    update();
    return true;
}

bool VideoPlayer::pause(Mode mode)
{
    if (!playback_ || isPaused_)
        return false;
    if (mode == OnlyAsk)
        return true;
    isPaused_ = true;
    update();
    return true;
}

bool VideoPlayer::stop(Mode mode)
{
    if (!playback_ || mode == OnlyAsk)
        return playback_ != nullptr;
    playback_->abandon();
    standStill();
    playback_.reset();
    isPaused_ = false;
    return true;
}

void VideoPlayer::restartIfEnded()
{
    if (!playback_ || !playback_->hasEnded())
        return;
    const bool goesOn = repeat_ && playback_->hasShown(); // else it would end at once, over and over again
    stop(DoIt);
    if (goesOn)
        play(DoIt);
}

std::shared_ptr<PictureMips> VideoPlayer::takeFrame()
{
    update();
    auto frame = playback_ ? playback_->takeFrame() : nullptr;
    if (frame)
        frame_ = frame;
    return frame;
}

bool VideoPlayer::awaitsFrame() const
{
    return !frame_ && hasAppeared_ && hasScreen_ && playback_ && !isPaused_ && !playback_->hasEnded();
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
    if (!playback_ || isPaused_ || !hasAppeared_ || !hasScreen_)
        return standStill();
    if (threads_)
        return;
    threads_ = VideoThreads::get();
    threads_->add(*playback_);
}

void VideoPlayer::standStill()
{
    if (threads_)
        threads_->remove(*playback_);
    threads_.reset();
}

} // namespace qorin
