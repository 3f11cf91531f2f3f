// How much memory there is to take, for whoever is asked for much of it at once.
#pragma once

#include <cstddef>

namespace qorin {

// In bytes: what is free in the machine, in the container and under the limit of this process, whichever has
// the least.
std::size_t getFreeMemory();

// Three quarters of that. The others are left the rest.
std::size_t getSpareMemory();

} // namespace qorin
