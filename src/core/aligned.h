// Memory that begins at a multiple of a power of two, as vector instructions and buffers of the worker
// threads want it: two threads that write into one cache line (64 bytes) wait for each other.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

namespace qorin {

// Null for an alignment that is no power of two, and for more memory than there is.
void* alignedAlloc(std::size_t bytes, std::size_t alignment);
void alignedFree(void* block);

template <class T, std::size_t Alignment>
struct AlignedAllocator {
    using value_type = T;
    template <class U>
    struct rebind {
        using other = AlignedAllocator<U, Alignment>;
    };
    static_assert(Alignment >= alignof(T));

    AlignedAllocator() = default;
    template <class U>
    AlignedAllocator(const AlignedAllocator<U, Alignment>&) // NOLINT: containers convert between them
    {
    }

    T* allocate(std::size_t count)
    {
        return static_cast<T*>(::operator new(count * sizeof(T), std::align_val_t(Alignment)));
    }
    void deallocate(T* block, std::size_t) { ::operator delete(block, std::align_val_t(Alignment)); }

    friend bool operator==(const AlignedAllocator&, const AlignedAllocator&) { return true; }
};

// 32 bytes suit the vector instructions; give 64 for what different threads write to.
template <class T, std::size_t Alignment = 32>
using AlignedVector = std::vector<T, AlignedAllocator<T, Alignment>>;

// Small blocks that begin at a cache line. The standard allocator is quick enough for them, and any thread
// may ask for one and free it.
struct FastAlloc {
    static constexpr std::size_t LargestBlock = 2048;

    // Null above the largest block.
    static void* Allocate(std::size_t bytes);
    static void Free(void* block) { alignedFree(block); }
};

} // namespace qorin
