// What binds a container in its use of processors and memory. Its own limits count, and those around it.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace qorin {

// The folders with the limits of this process for a kind of thing, "cpu" or "memory". The files in there have
// other names where each kind has groups of its own.
std::vector<std::filesystem::path>
findControlGroups(std::string_view kind, const std::filesystem::path& ownGroups = "/proc/self/cgroup",
                  const std::filesystem::path& allGroups = "/sys/fs/cgroup");

} // namespace qorin
