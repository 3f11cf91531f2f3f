// Lists that grow while a tile is drawn, within the memory that all workers have together.
#pragma once

#include "os/large_vector.h"

#include <cstdint>

namespace qorin {

class WorkLimit;

// What the lists of one worker take of the memory that all have together.
class TileBudget {
public:
    explicit TileBudget(const WorkLimit& limit) : limit_(limit) {}
    ~TileBudget();
    TileBudget(const TileBudget&) = delete;
    TileBudget& operator=(const TileBudget&) = delete;

    void take(std::size_t bytes); // throws when there is no more

private:
    const WorkLimit& limit_;
    std::size_t taken_ = 0;
};

// A list that is filled anew for each tile. Who has it as a constant reads it only.
template <class T>
class TileArray {
public:
    explicit TileArray(TileBudget& budget) : budget_(budget) {}

    [[gnu::always_inline]] T& operator[](auto place) { return items_[place]; }
    [[gnu::always_inline]] const T& operator[](auto place) const { return items_[place]; }
    [[gnu::always_inline]] T* data() { return items_; }
    [[gnu::always_inline]] const T* data() const { return items_; }

    // For as many more. Items may lie elsewhere afterwards.
    [[gnu::always_inline]] void makeRoom(std::uint32_t more)
    {
        if (count + more > capacity_)
            grow(more);
    }

    std::uint32_t count = 0;

private:
    void grow(std::uint32_t more); // which kernels do not do by themselves

    T* items_ = nullptr;
    std::uint32_t capacity_ = 0;
    LargeVector<T> memory_;
    TileBudget& budget_;
};

} // namespace qorin
