// What was read from files, for as long as somebody holds it. Whoever wants the same file meanwhile gets the
// same content, and it takes memory once:
//
//     static auto& sounds = *new SharedFiles<FileIdentity, Sound>;
//     sound = sounds.get(findIdentity(path), [&] { return std::make_shared<Sound>(path); });
//
// A file that has changed on the disk counts as another one. What lies inside a file needs a key of its own.
#pragma once

#include "core/str.h"

#include <sys/stat.h>

#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>

namespace qorin {

// The path, the size and the time of the last change: another version means another content.
using FileVersion = std::tuple<Str, std::uintmax_t, std::filesystem::file_time_type>;
inline FileVersion findVersion(const Str& path)
{
    std::error_code isMissing; // whoever reads the file will see that
    const std::filesystem::path place = std::filesystem::weakly_canonical(path, isMissing); // "./a" is "a"
    return {place.native(), std::filesystem::file_size(path, isMissing),
            std::filesystem::last_write_time(path, isMissing)};
}

// The same by whatever name, which the file may change.
using FileIdentity = std::tuple<dev_t, ino_t, off_t, time_t, long>;
inline FileIdentity findIdentity(const Str& path)
{
    struct stat file {};
    ::stat(path.c_str(), &file);
    return {file.st_dev, file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec};
}

template <class Key, class Content>
class SharedFiles {
public:
    // From any thread. Those who come while the file is read wait for that.
    template <class Read>
    std::shared_ptr<Content> get(const Key& key, const Read& read)
    {
        const std::shared_ptr<File> file = find(key);
        const std::lock_guard lock(file->mutex);
        std::shared_ptr<Content> content = file->content.lock();
        if (!content)
            file->content = content = read();
        return content;
    }

private:
    struct File {
        std::mutex mutex; // guards the content
        std::weak_ptr<Content> content;
    };

    std::shared_ptr<File> find(const Key& key)
    {
        const std::lock_guard lock(mutex_);
        if (files_.size() >= most_) {
            std::erase_if(files_, [](const auto& entry) { return isForgotten(entry.second); });
            most_ = 2 * files_.size() + 100;
        }
        std::shared_ptr<File>& file = files_[key];
        if (!file)
            file = std::make_shared<File>();
        return file;
    }

    static bool isForgotten(const std::shared_ptr<File>& file)
    {
        if (file.use_count() > 1) // somebody reads it
            return false;
        const std::lock_guard lock(file->mutex);
        return file->content.expired();
    }

    std::mutex mutex_; // guards what follows
    std::map<Key, std::shared_ptr<File>> files_;
    std::size_t most_ = 100; // before those that nobody holds are looked for
};

} // namespace qorin
