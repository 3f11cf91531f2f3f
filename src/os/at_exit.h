// Ends the threads of what is never destroyed, when the process exits:
//
//     static Servers& servers = *new Servers;
//     static const AtExit end([] { servers.close(); });
//
// A process that the host has forked has none of these threads. Were it to wait for them, it would crash.
#pragma once

#include <unistd.h>

namespace qorin {

class AtExit {
public:
    explicit AtExit(void (*function)()) : function_(function) {}
    ~AtExit()
    {
        if (getpid() == process_)
            function_();
    }
    AtExit(const AtExit&) = delete;
    AtExit& operator=(const AtExit&) = delete;

private:
    void (*const function_)();
    const pid_t process_ = getpid();
};

} // namespace qorin
