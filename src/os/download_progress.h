// What the client of a download is told, and when: a quick download shows no progress at all, and a long one
// does not draw more often than the eye can follow.
#pragma once

#include "os/download.h"

#include <cstdint>
#include <optional>

namespace qorin {

class DownloadProgress {
public:
    explicit DownloadProgress(IDownloadClient* client) : client_(client) {}

    // Takes the milliseconds and bytes since the download began; a `total` of 0 is an unknown size. False
    // when the client wants no more, which it is not asked again.
    bool goOn(double milliseconds, std::uint64_t received, std::uint64_t total);

    // The download is over, whichever way.
    void end() { tell(-1); }

    bool isCancelled() const { return cancelled_; }

private:
    void tell(float fraction);

    IDownloadClient* client_;
    std::optional<float> told_;
    double nextReport_ = 250;
    bool cancelled_ = false;
};

} // namespace qorin
