// While one lives, this thread gets no memory.
#pragma once

namespace qorin {

class NoMemory {
public:
    NoMemory();
    ~NoMemory();
    NoMemory(const NoMemory&) = delete;
    NoMemory& operator=(const NoMemory&) = delete;
};

} // namespace qorin
