// A video on its way from some place to its end, for all players that are at the same place:
//
//     const auto playback = VideoPlayback::join(file, place);
//     const auto motion = playback->move(); // as long as somebody holds one of these
//     ...
//     show(playback->getShown().frame);
//
// Where all videos together have no memory for another one that plays, it stands still on its first frame,
// and goes on when there is.
#pragma once

#include "pictures/mip_chain.h"
#include "pictures/video_decoder.h"
#include "pictures/video_memory.h"
#include "pictures/video_threads.h"

#include <atomic>

namespace qorin {

struct VideoPlace {
    std::int64_t frames = 0; // that have been shown until here
    std::int64_t time = 0;   // of the last of them, as VideoFrame has it

    friend bool operator==(const VideoPlace&, const VideoPlace&) = default;
};

// All but `step` belongs to the user-interface thread.
class VideoPlayback final : public SteppedWork, public std::enable_shared_from_this<VideoPlayback> {
public:
    // The one that is there already, or a new one.
    static std::shared_ptr<VideoPlayback> join(const VideoData& file, const VideoPlace& place);

    VideoPlayback(VideoData file, const VideoPlace& place) : file_(std::move(file)), shown_{nullptr, place} {}

    class Motion;
    std::shared_ptr<Motion> move();

    // Reads the next frame, so that it is there when somebody moves. To find a place in a file can take
    // seconds.
    void prepare();

    struct Shown {
        std::shared_ptr<PictureMips> frame; // null before the first one
        VideoPlace place;
    };
    Shown getShown() const;

    // Whether somebody at that place can go on here without missing anything.
    bool isAt(const VideoPlace& place) const;

    bool hasEnded() const { return hasEnded_; }
    bool lacksMemory() const { return lacksMemory_; }

    // Whether nothing is shown, and nothing is on its way. What says so is set after the last frame, so it is
    // asked first.
    bool staysEmpty() const { return (hasEnded_ || lacksMemory_) && !getShown().frame; }

    std::optional<Time> step() noexcept override;

private:
    std::optional<Time> goOn();
    void open();
    bool hasMemoryToPlay();
    void keep(VideoFrame frame);
    void show(Shown frame);
    Time findTime(std::chrono::microseconds sinceLast);

    const VideoData file_;
    std::weak_ptr<Motion> motion_;
    std::shared_ptr<Motion> preparation_; // until somebody moves, or the last player leaves
    std::atomic<bool> isMoving_ = false;

    std::stop_source stop_;
    std::optional<VideoDecoder> decoder_;
    std::int64_t memoryToPlay_ = 0; // 0 before the first frame is read
    std::unique_ptr<VideoMemory> memory_;
    Shown next_;  // without a frame at the end
    Time time_{}; // of that

    mutable std::mutex mutex_;
    Shown shown_; // guarded by it
    std::atomic<bool> hasEnded_ = false, lacksMemory_ = false;
};

} // namespace qorin
