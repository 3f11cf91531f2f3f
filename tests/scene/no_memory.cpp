#include "tests/scene/no_memory.h"

#include <cstdlib>
#include <new>

namespace {

thread_local bool isThereNone = false;

void* allocate(std::size_t size) noexcept { return isThereNone ? nullptr : std::malloc(size ? size : 1); }

} // namespace

namespace qorin {

NoMemory::NoMemory() { isThereNone = true; }
NoMemory::~NoMemory() { isThereNone = false; }

} // namespace qorin

// All that stand for a single object, or a sanitizer would find its own release what these have taken.
void* operator new(std::size_t size)
{
    if (void* const memory = allocate(size))
        return memory;
    throw std::bad_alloc();
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return allocate(size); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
void operator delete(void* memory, const std::nothrow_t&) noexcept { std::free(memory); }
