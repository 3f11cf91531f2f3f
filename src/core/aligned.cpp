#include "core/aligned.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>

namespace qorin {

void* alignedAlloc(std::size_t bytes, std::size_t alignment)
{
    // A negative number of bytes arrives here as one beyond PTRDIFF_MAX.
    if (!std::has_single_bit(alignment) || bytes > PTRDIFF_MAX)
        return nullptr;
    void* block = nullptr;
    return posix_memalign(&block, std::max(alignment, sizeof(void*)), bytes) == 0 ? block : nullptr;
}

void alignedFree(void* block) { std::free(block); }

void* FastAlloc::Allocate(std::size_t bytes)
{
    return bytes <= LargestBlock ? alignedAlloc(std::max<std::size_t>(bytes, 1), 64) : nullptr;
}

} // namespace qorin
