// Threads for work that takes its time: a download, a video. What is only to be done faster goes to the job
// queue instead.
//
// The threads are guests in the process of a host: none of them ever runs a signal handler, except for its
// own crash, and an exception that the work lets out ends the work and not the process. Those that nobody
// waits for before the process ends are ended then, see os/at_exit.h.
#pragma once

#include <functional>
#include <thread>

namespace qorin {

class Thread {
public:
    // Starts at once. Debuggers show the first 15 bytes of the name.
    Thread(const char* name, std::function<void()> work);

    // Waits for the end of the work, which must not destroy its own thread.
    ~Thread() { join(); }

    void join();

private:
    std::thread thread_;
};

} // namespace qorin
