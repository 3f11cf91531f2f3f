// Lists that may become very large and soon go again, and memory for whatever else does. The heap would keep
// much of what they leave; here, large blocks go back to the system at once.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

namespace qorin {

// Blocks begin at a cache line and are all zero; to large ones nobody has written. Throws std::bad_alloc.
void* allocateLarge(std::size_t bytes);
void freeLarge(void* block, std::size_t bytes) noexcept;

template <class T>
struct LargeAllocator {
    using value_type = T;

    LargeAllocator() = default;
    template <class U>
    LargeAllocator(const LargeAllocator<U>&) // NOLINT: containers convert between them
    {
    }

    T* allocate(std::size_t count) { return static_cast<T*>(allocateLarge(count * sizeof(T))); }
    void deallocate(T* block, std::size_t count) noexcept { freeLarge(block, count * sizeof(T)); }

    friend bool operator==(const LargeAllocator&, const LargeAllocator&) { return true; }
};

template <class T>
using LargeVector = std::vector<T, LargeAllocator<T>>;

} // namespace qorin
