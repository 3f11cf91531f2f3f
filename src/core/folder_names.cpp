#include "core/folder_names.h"

#include "core/encoding.h"

#include <sys/stat.h>

#include <ctime>
#include <filesystem>
#include <map>
#include <mutex>
#include <unordered_map>

namespace qorin {

namespace {

class FolderNames {
public:
    Str find(const Str& folder, std::string_view name)
    {
        struct stat status {};
        if (::stat(folder.c_str(), &status) != 0)
            return {};
        if (!isCurrent(status))
            read(folder, status);
        const auto found = names_.find(toUpperEverywhere(name));
        return found == names_.end() ? Str() : found->second;
    }

private:
    bool isCurrent(const struct stat& status) const
    {
        return isSettled_ && status.st_dev == status_.st_dev && status.st_ino == status_.st_ino &&
               status.st_ctim.tv_sec == status_.st_ctim.tv_sec &&
               status.st_ctim.tv_nsec == status_.st_ctim.tv_nsec;
    }

    void read(const Str& folder, const struct stat& status)
    {
        names_.clear();
        status_ = status;
        // Some file systems count in steps of two seconds. What comes within the same step leaves no trace in
        // the time of the folder.
        isSettled_ = std::time(nullptr) - status.st_ctim.tv_sec > 2;
        std::error_code error;
        std::filesystem::directory_iterator entry(folder, error);
        for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
            Str name = entry->path().filename();
            Str& known = names_[toUpperEverywhere(name)];
            if (known.empty() || name < known)
                known = std::move(name);
        }
    }

    std::unordered_map<Str, Str> names_; // by the name in capital letters
    struct stat status_ {};
    bool isSettled_ = false;
};

// Never destroyed, since threads may still look for files while the process ends.
struct Folders {
    std::mutex mutex;
    std::map<Str, FolderNames> byPath;
};

} // namespace

Str entryInOtherCase(const Str& folder, std::string_view name)
{
    constexpr std::size_t MostFolders = 16;
    static Folders& folders = *new Folders;
    const std::lock_guard lock(folders.mutex);
    if (folders.byPath.size() >= MostFolders && !folders.byPath.contains(folder))
        folders.byPath.clear();
    return folders.byPath[folder].find(folder.empty() ? "." : folder, name);
}

} // namespace qorin
