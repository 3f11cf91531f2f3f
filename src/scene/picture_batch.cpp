#include "scene/picture_batch.h"

#include "os/job_queue.h"
#include "platform/work_limit.h"
#include "scene/qor_picture.h"

#include <filesystem>
#include <vector>

namespace qorin {

namespace {

// Milliseconds in which any machine has read so much.
double timeFor(const QorPicture& picture)
{
    constexpr double BytesInAMillisecond = 10'000;
    std::error_code isMissing;
    const std::uintmax_t bytes = std::filesystem::file_size(picture.findPlace(), isMissing);
    return isMissing ? 0 : static_cast<double>(bytes) / BytesInAMillisecond;
}

} // namespace

void PictureBatch::add(QorPicture* picture, bool wantMips, bool wantBumpMips)
{
    if (!picture)
        return;
    picture->draw();
    picture->findFile();
    if (!picture->needsLoad(wantMips, wantBumpMips))
        return;
    Wants& wants = pictures_[picture];
    wants.mips |= wantMips;
    wants.bumpMips |= wantBumpMips;
}

void PictureBatch::load()
{
    if (pictures_.empty())
        return;
    const std::vector<std::pair<QorPicture*, Wants>> pictures(pictures_.begin(), pictures_.end());
    pictures_.clear();
    double wait = LongestWait;
    for (const auto& [picture, wants] : pictures)
        if (picture->hasFileToRead())
            wait += timeFor(*picture);
    const WorkLimit limit(wait);
    JobQueue::forEach(static_cast<int>(pictures.size()), [&](int i, int) {
        const auto& [picture, wants] = pictures[static_cast<std::size_t>(i)];
        if (!picture->hasFileToRead() || !limit.isOver())
            picture->load(wants.mips, wants.bumpMips);
    });
    for (const auto& [picture, wants] : pictures)
        if (picture->hasFileToRead())
            picture->fetch();
}

} // namespace qorin
