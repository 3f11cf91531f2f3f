#include "os/large_vector.h"

#include <sys/mman.h>

#include <cstring>

namespace qorin {

namespace {

// Smaller blocks are not worth a call of the system.
constexpr std::size_t LeastPages = 256 << 10;

constexpr std::align_val_t CacheLine{64};

} // namespace

void* allocateLarge(std::size_t bytes)
{
    if (bytes < LeastPages)
        return std::memset(::operator new(bytes, CacheLine), 0, bytes);
    void* const block = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED)
        throw std::bad_alloc();
    return block;
}

void freeLarge(void* block, std::size_t bytes) noexcept
{
    if (bytes < LeastPages)
        ::operator delete(block, CacheLine);
    else
        munmap(block, bytes);
}

} // namespace qorin
