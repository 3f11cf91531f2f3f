// The file of a video, as all have it who play or keep it.
#pragma once

#include "core/str.h"

#include <memory>
#include <mutex>
#include <optional>

namespace qorin {

class VideoFile {
public:
    // Who brings the same bytes gets the same file. From any thread.
    static std::shared_ptr<const VideoFile> share(Str bytes);

    explicit VideoFile(Str content) : bytes(std::move(content)) {}

    const Str bytes;

    // Throws an Exception when it cannot be played. It is opened for the first who asks, since that may take
    // a while.
    void check() const;

private:
    mutable std::mutex checking_;
    mutable std::optional<Str> failure_; // empty when it can be played
};

using VideoData = std::shared_ptr<const VideoFile>;

} // namespace qorin
