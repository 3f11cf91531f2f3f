#include "scene/picture_batch.h"

#include "os/job_queue.h"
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
    const std::vector<std::pair<QorPicture*, Wants>> pictures(pictures_.begin(), pictures_.end());
    pictures_.clear();
    JobQueue::forEach(static_cast<int>(pictures.size()), [&](int i, int) {
        const auto& [picture, wants] = pictures[static_cast<std::size_t>(i)];
        picture->load(wants.mips, wants.bumpMips);
    });
}

} // namespace qorin
