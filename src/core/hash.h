// One hash for several values, to find things by all of them at once.
#pragma once

#include <cstddef>
#include <functional>

namespace qorin {

template <class... Values>
std::size_t hashTogether(const Values&... values)
{
    std::size_t hash = 0;
    ((hash = hash * 0x9E3779B97F4A7C15u + std::hash<Values>()(values)), ...);
    return hash;
}

} // namespace qorin
