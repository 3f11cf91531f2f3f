// Takes the file of a video apart into its frames:
//
//     VideoDecoder decoder(file);
//     while (VideoFrame frame = decoder.read(); frame.picture)
//         ...
//
// Files come from anywhere, so it knows no more than it has to: MP4 files and MPEG system streams, with
// MPEG-1, MPEG-2, MPEG-4 or H.264 video.
#pragma once

#include "pictures/true_picture.h"
#include "pictures/video_file.h"

#include <chrono>
#include <memory>
#include <stop_token>

namespace qorin {

struct VideoFrame {
    std::unique_ptr<TruePicture> picture;  // null when no more will come
    std::chrono::microseconds sinceLast{}; // how long the frame before it is to be seen
    std::int64_t time = 0;                 // where it is in the file
};

class VideoDecoder {
public:
    // Throws an Exception when the file cannot be played. A request to stop ends all reading soon.
    explicit VideoDecoder(VideoData file, std::stop_token stop = {});
    ~VideoDecoder();

    // Damaged parts of a video are left out.
    VideoFrame read();

    // The next frame will be the one behind that of this time.
    void goBehind(std::int64_t time);

    // About what it takes, in bytes. That is known when it has read a frame.
    std::int64_t getMemory() const;

private:
    struct Source;
    struct Parts;

    const std::unique_ptr<Parts> parts_;
};

} // namespace qorin
