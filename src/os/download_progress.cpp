#include "os/download_progress.h"

#include <algorithm>

namespace qorin {

bool DownloadProgress::goOn(double milliseconds, std::uint64_t received, std::uint64_t total)
{
    if (!client_)
        return true;
    client_->receivedSoFar(received);
    cancelled_ = cancelled_ || client_->isCancelled();
    if (cancelled_)
        return false;

    if (total == 0 || received == total) {
        tell(-1);
    } else if (milliseconds >= nextReport_) {
        tell(std::min(static_cast<float>(received) / static_cast<float>(total), 1.0f));
        nextReport_ = milliseconds + 40;
    }
    return true;
}

// A client may draw on every report, and a download of unknown size would send it one for each packet.
void DownloadProgress::tell(float fraction)
{
    if (!client_ || told_ == fraction)
        return;
    told_ = fraction;
    client_->progress(fraction);
}

} // namespace qorin
