// Where playing videos leave their newest frames, and the user-interface thread finds them. A frame that
// nobody has taken goes when the next one of its picture comes.
#pragma once

#include "pictures/true_picture.h"

#include <mutex>
#include <unordered_map>
#include <utility>

namespace qorin {

class QorPicture;

class PendingFrames {
public:
    using Frames = std::unordered_map<QorPicture*, std::unique_ptr<TruePicture>>;

    // The frame before is freed outside the lock.
    void put(QorPicture& picture, std::unique_ptr<TruePicture> frame)
    {
        const std::lock_guard lock(mutex_);
        frames_[&picture].swap(frame);
    }

    void drop(QorPicture& picture)
    {
        const std::lock_guard lock(mutex_);
        frames_.erase(&picture);
    }

    Frames takeAll()
    {
        const std::lock_guard lock(mutex_);
        return std::exchange(frames_, {});
    }

private:
    std::mutex mutex_;
    Frames frames_;
};

} // namespace qorin
