// Keeps the user's cache from filling the disk.
#pragma once

#include <cstdint>
#include <filesystem>

namespace qorin {

// Clears away what processes that are gone have left half done, and the oldest files when all take more than
// a gigabyte together. The newest always stays. Answers how many bytes may come before that is due again.
std::int64_t trimCache(const std::filesystem::path& folder);

} // namespace qorin
