#include "pictures/video_file.h"

#include "core/exceptions.h"
#include "pictures/video_decoder.h"

#include <unordered_map>

namespace qorin {

VideoData VideoFile::share(Str bytes)
{
    static std::mutex mutex;
    static auto& files = *new std::unordered_multimap<std::size_t, std::weak_ptr<const VideoFile>>;
    const std::size_t hash = std::hash<Str>()(bytes);
    const std::lock_guard lock(mutex);
    std::erase_if(files, [](const auto& entry) { return entry.second.expired(); });
    for (auto [known, end] = files.equal_range(hash); known != end; ++known)
        if (auto file = known->second.lock(); file && file->bytes == bytes)
            return file;
    const auto file = std::make_shared<const VideoFile>(std::move(bytes));
    files.emplace(hash, file);
    return file;
}

void VideoFile::check() const
{
    const std::lock_guard lock(checking_);
    if (!failure_)
        try {
            const VideoDecoder decoder(VideoData(VideoData(), this));
            failure_.emplace();
        } catch (const Exception& reason) {
            failure_ = reason.what();
        }
    if (!failure_->empty())
        throw Exception(*failure_);
}

} // namespace qorin
