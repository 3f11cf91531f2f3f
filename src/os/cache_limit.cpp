#include "os/cache_limit.h"

#include "core/attempt.h"
#include "os/temporary_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <vector>

namespace qorin {

namespace {

namespace fs = std::filesystem;

constexpr std::int64_t MostBytes = std::int64_t{1} << 30;

// Room that is made at a time: to look through thousands of files for each one that comes would take long.
constexpr std::int64_t Reserve = MostBytes / 8;

struct File {
    fs::path path;
    fs::file_time_type time; // when its server was last asked for it
    std::int64_t bytes;
};

std::vector<File> findFiles(const fs::path& folder)
{
    std::vector<File> files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        std::error_code hasGone; // another process may tidy up as well
        const auto bytes = static_cast<std::int64_t>(entry.file_size(hasGone));
        if (TemporaryFile::isTemporary(entry.path()))
            TemporaryFile::clearLeftover(entry.path());
        else if (!hasGone)
            files.push_back({entry.path(), entry.last_write_time(hasGone), bytes});
    }
    return files;
}

fs::path absoluteVariable(const char* name)
{
    const char* value = std::getenv(name);
    return value && *value == '/' ? value : "";
}

// Whoever uses the cache shares a lock on its folder, and who tidies up has it for himself. Where there are
// no locks, nobody waits for anybody.
class FolderLock {
public:
    FolderLock(const fs::path& folder, int how)
        : descriptor_(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)),
          isRefused_(::flock(descriptor_, how) != 0 && errno == EWOULDBLOCK)
    {
    }
    ~FolderLock() { ::close(descriptor_); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

    bool isRefused() const { return isRefused_; }

private:
    const int descriptor_;
    const bool isRefused_;
};

struct Uses {
    std::mutex mutex; // guards all of this
    int count = 0;
    std::optional<FolderLock> lock;
    fs::path folder;
    std::int64_t room = -1; // so that the first use of the process ends with a look around
};

// Never destroyed, since players may live until the process ends.
Uses& uses()
{
    static Uses& all = *new Uses;
    return all;
}

} // namespace

CacheUse::CacheUse()
{
    Uses& all = uses();
    const std::lock_guard guard(all.mutex);
    if (all.count++ == 0)
        attempt("The use of the cache", [&] {
            all.folder = cacheFolder();
            all.lock.emplace(all.folder, LOCK_SH);
        });
}

CacheUse::~CacheUse()
{
    Uses& all = uses();
    const std::lock_guard guard(all.mutex);
    if (--all.count > 0 || !all.lock)
        return;
    all.lock.reset();
    if (all.room < 0)
        attempt("Tidying up the cache", [&] { all.room = trimCache(all.folder); });
}

void CacheUse::noteComing(std::uintmax_t bytes)
{
    const std::lock_guard guard(uses().mutex);
    uses().room -= static_cast<std::int64_t>(bytes);
}

fs::path cacheFolder()
{
    fs::path folder = absoluteVariable("XDG_CACHE_HOME");
    if (folder.empty())
        folder = absoluteVariable("HOME") / ".cache";
    if (folder.is_relative())
        throw std::runtime_error("The user has no home folder");
    folder /= "qorin3dsharp";
    fs::create_directories(folder);
    fs::permissions(folder, fs::perms::owner_all); // what somebody looks at is nobody else's business
    return folder;
}

std::int64_t trimCache(const fs::path& folder)
{
    const FolderLock lock(folder, LOCK_EX | LOCK_NB);
    if (lock.isRefused())
        return Reserve;
    std::vector<File> files = findFiles(folder);
    std::int64_t room = MostBytes;
    for (const File& file : files)
        room -= file.bytes;
    if (room >= 0)
        return room;
    std::ranges::sort(files, {}, &File::time);
    for (std::size_t i = 0; i + 1 < files.size() && room < Reserve; ++i) {
        std::error_code isKept;
        if (fs::remove(files[i].path, isKept))
            room += files[i].bytes;
    }
    return std::max<std::int64_t>(room, 0);
}

} // namespace qorin
