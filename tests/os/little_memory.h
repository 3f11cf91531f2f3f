// Until this goes, the process can take only so many bytes more, as on a small machine.
#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

namespace qorin {

class LittleMemory {
public:
    explicit LittleMemory(rlim_t bytes)
    {
        rlim_t pages = 0; // that the process has
        std::ifstream("/proc/self/statm") >> pages;
        ::getrlimit(RLIMIT_AS, &before_);
        const rlimit low{pages * static_cast<rlim_t>(::getpagesize()) + bytes, before_.rlim_max};
        ::setrlimit(RLIMIT_AS, &low);
    }
    ~LittleMemory() { ::setrlimit(RLIMIT_AS, &before_); }
    LittleMemory(const LittleMemory&) = delete;
    LittleMemory& operator=(const LittleMemory&) = delete;

private:
    rlimit before_{};
};

} // namespace qorin
