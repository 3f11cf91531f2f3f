// Servers that have kept the host's thread waiting in vain for a model, and are not waited for again by what
// has opened it: a statement, a script or a longer job may open hundreds. Each of them still gets one
// question, in the background, and any answer ends its silence.
//
//     SilentServers silent;                                // as long as the script runs
//     const SilentServers::Errand errand(silent);          // what is opened in this scope belongs to it
#pragma once

#include "os/background_download.h"

#include <map>

namespace qorin {

class SilentServers {
public:
    // One inside another is apart: what a host or a user does while a script waits for them is something new.
    class Errand {
    public:
        explicit Errand(SilentServers& servers) : outer_(current_) { current_ = &servers; }
        ~Errand() { current_ = outer_; }
        Errand(const Errand&) = delete;
        Errand& operator=(const Errand&) = delete;

    private:
        SilentServers* const outer_;
    };

    // Null outside of errands.
    static SilentServers* current() { return current_; }

    // The server has not sent this file.
    void add(const Str& address);

    bool hasServerOf(const Str& address);

private:
    static thread_local SilentServers* current_;

    struct Question {
        explicit Question(const Str& file);
        const Str address;
        BackgroundDownload download;
    };
    std::map<Str, Question> open_; // by server
};

} // namespace qorin
