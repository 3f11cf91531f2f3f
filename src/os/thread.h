// Threads for work that takes its time: a download, a video. What is only to be done faster goes to the job
// queue instead.
//
// The threads are guests in the process of a host: none of them ever runs a signal handler, except for its
// own crash, and an exception that a command lets out ends the command and not the process.
#pragma once

#include <memory>
#include <thread>

namespace qorin {

// What a thread runs.
class Command {
public:
    virtual ~Command() = default;
    virtual void execute() = 0;
};

// A command that ends early when it is asked to. The request comes from another thread, at any time: also
// before the command has begun and after it has ended.
class StopableCommand : public Command {
public:
    virtual void stop() = 0;
};

class Thread {
public:
    // Starts at once. Debuggers show the first 15 bytes of the name.
    Thread(const char* name, std::unique_ptr<Command> command);

    // Waits for the command to end, so a command must not destroy its own thread.
    ~Thread() { join(); }

    void join();

private:
    std::unique_ptr<Command> command_;
    std::thread thread_;
};

// A command at work for as long as the task exists: destroying the task stops it, and waits for its end.
class Task {
public:
    Task(const char* name, std::unique_ptr<StopableCommand> command);
    ~Task() { stop(); }

    void stop() { command_.stop(); }
    void join() { thread_.join(); }

private:
    StopableCommand& command_;
    Thread thread_;
};

} // namespace qorin
