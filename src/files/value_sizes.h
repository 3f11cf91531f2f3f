// How many bytes each value of a model file has. A file carries the table with it, so readers step over
// values that they don't know, and take only the beginning of longer ones.
#pragma once

#include "core/vect_math.h"

#include <array>
#include <cstdint>
#include <iterator>

namespace qorin {

namespace value_sizes {

struct Run {
    int last;
    std::uint8_t size;
};

// Each from where the one before it ends. A new value gets the next number behind the last one. Those that
// nobody seems to use belong to older files.
inline constexpr Run Runs[] = {
    {0, 4},    {3, 12},   {30, 4},  {31, 8},   {33, 12}, {34, 8},   {37, 1},  {38, 8},   {39, 4},  {40, 12},
    {42, 4},   {43, 1},   {52, 4},  {54, 1},   {57, 4},  {61, 1},   {67, 4},  {69, 1},   {72, 4},  {74, 12},
    {76, 1},   {84, 4},   {90, 12}, {93, 4},   {95, 1},  {97, 12},  {101, 8}, {105, 4},  {106, 1}, {107, 4},
    {108, 12}, {113, 4},  {114, 1}, {116, 4},  {117, 1}, {118, 8},  {121, 1}, {123, 12}, {126, 4}, {127, 1},
    {128, 4},  {129, 12}, {130, 4}, {131, 12}, {133, 4}, {134, 12}, {140, 4}, {141, 1},  {143, 4}, {144, 1},
    {152, 4},  {154, 1},  {155, 4}, {156, 1},  {157, 4}, {159, 1},  {160, 4}, {162, 1},  {163, 8}, {164, 1},
    {165, 4},  {166, 1},  {169, 4}, {170, 1},  {171, 8}, {172, 1},  {173, 4}, {175, 1},  {178, 4}, {179, 1},
    {180, 4},  {181, 8},  {192, 4}, {193, 1}};

constexpr auto make()
{
    std::array<std::uint8_t, std::end(Runs)[-1].last + 1> sizes{};
    std::size_t id = 0;
    for (const Run& run : Runs)
        while (id <= static_cast<std::size_t>(run.last))
            sizes[id++] = run.size;
    return sizes;
}

} // namespace value_sizes

// Of the files that are written here, by id.
inline constexpr auto ValueSizes = value_sizes::make();

// How many bytes of a value are stored: a vector has a fourth number in memory only.
template <class T>
inline constexpr std::size_t StoredSize = sizeof(T);
template <>
inline constexpr std::size_t StoredSize<Vect3> = 3 * sizeof(float);

} // namespace qorin
