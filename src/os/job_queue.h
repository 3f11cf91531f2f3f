// The one pool of threads that computes for the whole process, a worker for each processor. What is to be
// done faster is cut into small jobs that are independent of each other, and called by their indices:
//
//     JobQueue::forEach(tileCount, [&](int tile, int worker) { render(tile, buffers[worker]); });
//
// A job should take 20 µs or more: to call the workers costs about as much, unless there is only one job. It
// should not take more than a few milliseconds, since workers change over to another loop only between two
// jobs. Loops that run side by side share the workers, whoever has called them. A job may call a loop of its
// own.
//
// Jobs compute, and wait for nothing but the loops that they call. Whatever waits for a server, a disk, a
// clock or the user (a download, a video) has a thread of its own, see os/thread.h: a worker that sleeps is
// missing in every frame.
#pragma once

#include <functional>

namespace qorin {

class JobQueue {
public:
    // One worker for each processor that this process may use; the callers of loops are workers, too.
    static int workerCount();

    // Calls the function for every index below `count`, here and on other threads, and returns when all calls
    // have. True when none has thrown; one that has is told to the trace, and holds up no other.
    //
    // The worker index tells a job which of `workerCount()` buffers is its own while it runs: no two jobs of
    // the loop that are under way have the same.
    static bool forEach(int count, const std::function<void(int index, int workerIndex)>& function);

    // While one lives, who waits for the next loop or for the last jobs of one does not fall asleep at once.
    // It is for loops that follow each other within a moment, as the steps of a frame do: to wake all workers
    // again takes longer than a small step.
    class Vigil {
    public:
        Vigil();
        ~Vigil();
        Vigil(const Vigil&) = delete;
        Vigil& operator=(const Vigil&) = delete;
    };
};

} // namespace qorin
