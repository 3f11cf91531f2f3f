// For tests in a process of their own, where no thread can be started from now on.
#pragma once

#include <pthread.h>

#include <cstddef>

namespace qorin {

// A stack that no memory can hold stands for a limit of threads, which would not hold for root.
inline void forbidMoreThreads()
{
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, std::size_t{1} << 50);
    pthread_setattr_default_np(&attributes);
}

} // namespace qorin
