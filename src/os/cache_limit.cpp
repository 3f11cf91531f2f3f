#include "os/cache_limit.h"

#include "os/temporary_file.h"

#include <algorithm>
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

} // namespace

std::int64_t trimCache(const fs::path& folder)
{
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
