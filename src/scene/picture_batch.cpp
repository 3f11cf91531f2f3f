#include "scene/picture_batch.h"

#include "os/job_queue.h"
#include "platform/work_limit.h"
#include "scene/qor_picture.h"

#include <vector>

namespace qorin {

void PictureBatch::add(QorPicture* picture, bool wantMips, bool wantBumpMips)
{
    if (!picture)
        return;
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
    const WorkLimit limit(LongestWait);
    const std::vector<std::pair<QorPicture*, Wants>> pictures(pictures_.begin(), pictures_.end());
    pictures_.clear();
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
