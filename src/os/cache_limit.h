// Keeps the user's cache from filling the disk, and its files from going while somebody still wants them:
//
//     const CacheUse use;            // nothing goes, in this process or another one, before this does
//     ...                            // fetch and read as many files as it takes
#pragma once

#include <cstdint>
#include <filesystem>

namespace qorin {

// May live on any thread. The last one in the process looks whether there is too much in the cache.
class CacheUse {
public:
    CacheUse();
    ~CacheUse();
    CacheUse(const CacheUse&) = delete;
    CacheUse& operator=(const CacheUse&) = delete;

    // A file has come into the cache.
    static void noteComing(std::uintmax_t bytes);
};

// The folder in which it lies, and which this makes. Throws when the user has no home.
std::filesystem::path cacheFolder();

// Clears away what processes that are gone have left half done, and the oldest files when all take more than
// a gigabyte together. The newest always stays, and so do all while somebody uses the cache. Answers how many
// bytes may come before that is due again.
std::int64_t trimCache(const std::filesystem::path& folder);

} // namespace qorin
