// How many processors this process may keep busy, which can be far fewer than the machine has.
#pragma once

#include <filesystem>

namespace qorin {

// At least one. A thread more would only take the time of the others.
int countProcessors();

// What the quotas of the control groups leave to this process, in whole processors and at least one. The
// first file tells which groups it is in; the folder holds all groups.
int countProcessorsInQuota(const std::filesystem::path& ownGroups = "/proc/self/cgroup",
                           const std::filesystem::path& allGroups = "/sys/fs/cgroup");

} // namespace qorin
