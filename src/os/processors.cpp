#include "os/processors.h"

#include "core/numbers.h"
#include "os/control_groups.h"

#include <sched.h>

#include <algorithm>
#include <fstream>
#include <limits>
#include <thread>

namespace qorin {

namespace {

namespace fs = std::filesystem;

constexpr int NoLimit = std::numeric_limits<int>::max();

int countAllowed()
{
    cpu_set_t allowed;
    // It fails on machines with more processors than the set has room for.
    if (::sched_getaffinity(0, sizeof allowed, &allowed) != 0)
        return static_cast<int>(std::thread::hardware_concurrency());
    return CPU_COUNT(&allowed);
}

Str readLine(const fs::path& path)
{
    Str line;
    std::ifstream file(path);
    std::getline(file, line);
    return line;
}

// How much time of processors a group gets in each period. Rounded down: threads that use up the quota sooner
// stand still for the rest of the period, and so does the frame.
int quotaOf(const fs::path& group)
{
    Str quota = readLine(group / "cpu.max"); // both numbers, or "max" and the period
    if (quota.empty())
        quota = readLine(group / "cpu.cfs_quota_us") + ' ' + readLine(group / "cpu.cfs_period_us");
    const int time = textToInt(quota), period = textToInt(quota.substr(quota.find(' ') + 1));
    return time > 0 && period > 0 ? std::max(time / period, 1) : NoLimit;
}

} // namespace

int countProcessorsInQuota(const fs::path& ownGroups, const fs::path& allGroups)
{
    int least = NoLimit;
    for (const fs::path& group : findControlGroups("cpu", ownGroups, allGroups))
        least = std::min(least, quotaOf(group));
    return least;
}

int countProcessors() { return std::max(1, std::min(countAllowed(), countProcessorsInQuota())); }

} // namespace qorin
