#include "files/model_downloads.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "core/trace.h"

#include <algorithm>

namespace qorin {

Str ModelDownloads::find(const Str& address, const Str& base)
{
    const Str place = addressToFetch(address, base);
    const auto file = files_.find(place);
    if (file != files_.end())
        return file->second;
    underWay_.try_emplace(place, place, BackgroundDownload::InFront);
    return {};
}

void ModelDownloads::takeArrivals()
{
    for (auto each = underWay_.begin(); each != underWay_.end();) {
        const auto result = each->second.take();
        if (!result) {
            ++each;
            continue;
        }
        if (!result->failure.empty())
            traceMessage("The download of " + withoutUser(each->first) + " has failed: " + result->failure);
        files_.emplace(each->first, result->file);
        each = underWay_.erase(each);
    }
}

float ModelDownloads::getProgress() const
{
    float least = underWay_.empty() ? -1 : 1;
    for (const auto& [address, download] : underWay_)
        least = std::min(least, download.getProgress());
    return least;
}

} // namespace qorin
