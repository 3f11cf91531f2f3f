// What all videos take of the memory. It has a limit, since a small file can ask for hundreds of them.
#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <memory>

namespace qorin {

class VideoMemory {
public:
    // In bytes. What is too much for those that play is left for what stands still: the first frame of a
    // video that has to wait, and the last one of a video that has ended.
    static constexpr std::int64_t Most = std::int64_t{1} << 31, MostToPlay = Most / 4 * 3,
                                  NoLimit = std::numeric_limits<std::int64_t>::max();

    // Belongs to the one who asks, until he lets go of the answer. Null when all together would have more
    // than `most`. From any thread.
    static std::unique_ptr<VideoMemory> take(std::int64_t bytes, std::int64_t most)
    {
        std::unique_ptr<VideoMemory> memory(new VideoMemory(bytes));
        return taken_ <= most ? std::move(memory) : nullptr;
    }

    ~VideoMemory() { taken_ -= bytes_; }
    VideoMemory(const VideoMemory&) = delete;
    VideoMemory& operator=(const VideoMemory&) = delete;

private:
    explicit VideoMemory(std::int64_t bytes) : bytes_(bytes) { taken_ += bytes_; }

    static inline std::atomic<std::int64_t> taken_ = 0;
    const std::int64_t bytes_;
};

} // namespace qorin
