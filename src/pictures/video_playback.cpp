#include "pictures/video_playback.h"

#include "core/attempt.h"
#include "core/wake.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace qorin {

using namespace std::chrono_literals;

namespace {

struct CountedFrame : PictureMips {
    CountedFrame(std::unique_ptr<TruePicture> frame, std::unique_ptr<VideoMemory> taken)
        : PictureMips(std::move(frame)),
          memory(std::move(taken))
    {
    }
    const std::unique_ptr<VideoMemory> memory;
};

} // namespace

class VideoPlayback::Motion {
public:
    explicit Motion(std::shared_ptr<VideoPlayback> playback) : playback_(std::move(playback))
    {
        if (!threads_->add(playback_))
            playback_->hasEnded_ = true; // or a snapshot would wait for its first frame
    }
    ~Motion() { threads_->remove(*playback_); }
    Motion(const Motion&) = delete;
    Motion& operator=(const Motion&) = delete;

private:
    const std::shared_ptr<VideoPlayback> playback_;
    const std::shared_ptr<VideoThreads> threads_ = VideoThreads::get();
};

std::shared_ptr<VideoPlayback> VideoPlayback::join(const VideoData& file, const VideoPlace& place)
{
    static auto& playbacks = *new std::vector<std::weak_ptr<VideoPlayback>>;
    std::erase_if(playbacks, [](const auto& playback) { return playback.expired(); });
    for (const auto& known : playbacks)
        if (auto playback = known.lock(); playback && playback->file_ == file && playback->isAt(place))
            return playback;

    // A thread may still be reading when the last player leaves. It is not to finish that first.
    auto playback = std::make_shared<VideoPlayback>(file, place);
    const std::shared_ptr<VideoPlayback> joined(playback.get(), [playback](VideoPlayback*) mutable {
        playback->stop_.request_stop();
        playback->preparation_.reset();
        playback.reset(); // the list above keeps this function for a while
    });
    playbacks.push_back(joined);
    return joined;
}

std::shared_ptr<VideoPlayback::Motion> VideoPlayback::move()
{
    auto motion = motion_.lock();
    if (!motion) {
        isMoving_ = true;
        preparation_.reset();
        motion_ = motion = std::make_shared<Motion>(shared_from_this());
    }
    return motion;
}

void VideoPlayback::prepare()
{
    if (!preparation_ && motion_.expired()) {
        isMoving_ = false;
        preparation_ = std::make_shared<Motion>(shared_from_this());
    }
}

VideoPlayback::Shown VideoPlayback::getShown() const
{
    const std::lock_guard lock(mutex_);
    return shown_;
}

// A step that was under way when it had to stand still may have shown one frame more.
bool VideoPlayback::isAt(const VideoPlace& place) const
{
    const std::int64_t gone = getShown().place.frames - place.frames;
    return !hasEnded_ && (gone == 0 || gone == 1);
}

std::optional<SteppedWork::Time> VideoPlayback::step() noexcept
{
    std::optional<Time> next;
    if (!isMoving_ && (next_.frame || decoder_))
        return next; // it is prepared
    attempt("A video", [&] { next = goOn(); });
    if (!next && isMoving_) {
        decoder_.reset();
        memory_.reset();
        hasEnded_ = true;
        wakePlayers();
    }
    return next;
}

// One frame is shown while the next one waits for its time.
std::optional<SteppedWork::Time> VideoPlayback::goOn()
{
    if (next_.frame)
        show(std::exchange(next_, {}));
    else if (decoder_)
        return std::nullopt;
    const bool lacksMemory = !hasMemoryToPlay();
    if (!lacksMemory_.exchange(lacksMemory) && lacksMemory)
        wakePlayers(); // who tell it
    if (lacksMemory)
        return std::chrono::steady_clock::now() + 1s;
    if (!decoder_)
        open();
    VideoFrame frame = decoder_->read();
    if (frame.picture) {
        if (const std::int64_t memory = decoder_->getMemory(); memory > memoryToPlay_) {
            memoryToPlay_ = memory; // later frames may be larger
            memory_.reset();
        }
        if (!hasMemoryToPlay())
            decoder_.reset(); // and this frame is the last for a while
        keep(std::move(frame));
    }
    return findTime(frame.sinceLast);
}

void VideoPlayback::open()
{
    decoder_.emplace(file_, stop_.get_token());
    if (shown_.place.frames > 0)
        decoder_->goBehind(shown_.place.time);
}

// Nobody knows how much it needs before the first frame is read.
bool VideoPlayback::hasMemoryToPlay()
{
    if (!memory_ && memoryToPlay_ > 0)
        memory_ = VideoMemory::take(memoryToPlay_, VideoMemory::MostToPlay);
    return memory_ || memoryToPlay_ == 0;
}

void VideoPlayback::keep(VideoFrame frame)
{
    const std::int64_t bytes = frame.picture->getSize().pixels() * 9 / 2; // with its smaller forms
    auto memory = VideoMemory::take(bytes, memory_ ? VideoMemory::NoLimit : VideoMemory::Most);
    if (!memory)
        return;
    next_ = {std::make_shared<CountedFrame>(std::move(frame.picture), std::move(memory)),
             {shown_.place.frames + 1, frame.time}};
    next_.frame->buildMips(); // here it holds up nobody
}

void VideoPlayback::show(Shown frame)
{
    {
        const std::lock_guard lock(mutex_);
        std::swap(shown_, frame);
    }
    wakePlayers();
}

// A little delay is made up for. After a longer one, or a pause, the video goes on at its usual speed.
SteppedWork::Time VideoPlayback::findTime(std::chrono::microseconds sinceLast)
{
    constexpr auto ShortestPeriod = 10ms, MostToMakeUp = 100ms;
    const Time now = std::chrono::steady_clock::now();
    time_ += std::max<std::chrono::microseconds>(sinceLast, ShortestPeriod);
    if (time_ < now - MostToMakeUp)
        time_ = now;
    return time_;
}

} // namespace qorin
