#include "os/memory.h"

#include "core/numbers.h"
#include "core/str.h"
#include "os/control_groups.h"

#include <sys/resource.h>

#include <algorithm>
#include <fstream>
#include <iterator>

namespace qorin {

namespace {

// The kernel's files tell no length. Each line begins behind a line break here, so that a name can be found.
Str readKernelFile(const Str& path)
{
    std::ifstream file(path);
    return '\n' + Str(std::istreambuf_iterator<char>(file), {});
}

// 0 where there is none.
double numberBehind(std::string_view name, const Str& lines)
{
    const std::size_t place = lines.find(Str("\n").append(name));
    return place == Str::npos ? 0 : textToDouble(std::string_view(lines).substr(place + 1 + name.size()));
}

double leaveWhatGroupsAllow(double spare)
{
    for (const std::filesystem::path& group : findControlGroups("memory")) {
        const Str use = readKernelFile(group / "memory.stat");
        const double limit = numberBehind({}, readKernelFile(group / "memory.max"));
        // What was read from files is let go of when somebody needs the memory.
        const double taken = numberBehind({}, readKernelFile(group / "memory.current")) -
                             numberBehind("active_file", use) - numberBehind("inactive_file", use);
        if (limit > 0)
            spare = std::min(spare, limit - taken);
    }
    return spare;
}

double leaveWhatProcessMayTake(double spare)
{
    constexpr double Kilobyte = 1024;
    rlimit limit{};
    if (::getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY)
        return spare;
    const double taken = Kilobyte * numberBehind("VmSize:", readKernelFile("/proc/self/status"));
    return std::min(spare, static_cast<double>(limit.rlim_cur) - taken);
}

} // namespace

std::size_t getFreeMemory()
{
    constexpr double Kilobyte = 1024, WhenUnknown = 4e9;
    const double free = Kilobyte * numberBehind("MemAvailable:", readKernelFile("/proc/meminfo"));
    const double left = leaveWhatProcessMayTake(leaveWhatGroupsAllow(free > 0 ? free : WhenUnknown));
    return static_cast<std::size_t>(std::max(left, 0.0));
}

std::size_t getSpareMemory() { return getFreeMemory() / 4 * 3; }

} // namespace qorin
