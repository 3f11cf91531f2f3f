// Where a playing video leaves its newest frame, and the user-interface thread finds it. A frame that nobody
// has taken goes when the next one comes.
#pragma once

#include "pictures/true_picture.h"

#include <mutex>

namespace qorin {

class PendingFrame {
public:
    // Null takes away what is there. The frame before is freed outside the lock.
    void put(std::unique_ptr<TruePicture> frame)
    {
        const std::lock_guard lock(mutex_);
        frame_.swap(frame);
    }

    std::unique_ptr<TruePicture> take()
    {
        const std::lock_guard lock(mutex_);
        return std::move(frame_);
    }

private:
    std::mutex mutex_;
    std::unique_ptr<TruePicture> frame_;
};

} // namespace qorin
