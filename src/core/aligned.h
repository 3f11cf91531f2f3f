// Memory whose address is a multiple of what vector instructions want.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

namespace qorin {

template <class T, std::size_t Alignment>
struct AlignedAllocator {
    using value_type = T;
    template <class U>
    struct rebind {
        using other = AlignedAllocator<U, Alignment>;
    };

    AlignedAllocator() = default;
    template <class U>
    AlignedAllocator(const AlignedAllocator<U, Alignment>&)
    {
    }

    T* allocate(std::size_t count)
    {
        return static_cast<T*>(::operator new (count * sizeof(T), std::align_val_t{Alignment}));
    }
    void deallocate(T* block, std::size_t) { ::operator delete (block, std::align_val_t{Alignment}); }

    friend bool operator==(const AlignedAllocator&, const AlignedAllocator&) { return true; }
};

template <class T, std::size_t Alignment = 32>
using AlignedVector = std::vector<T, AlignedAllocator<T, Alignment>>;

} // namespace qorin
