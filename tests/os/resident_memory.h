// What this process has of the machine's memory, in megabytes.
#pragma once

#include <unistd.h>

#include <fstream>

namespace qorin {

inline long countMegabytes()
{
    std::ifstream numbers("/proc/self/statm");
    long all = 0, resident = 0;
    numbers >> all >> resident;
    return resident * sysconf(_SC_PAGESIZE) >> 20;
}

} // namespace qorin
