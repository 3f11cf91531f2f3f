// Brings a call from any thread to the thread with the host's event loop.
#pragma once

#include <functional>
#include <memory>

namespace qorin {

class LoopBell {
public:
    // Make it on the user-interface thread, where the action is called. What that throws goes to the trace.
    explicit LoopBell(std::function<void()> action);
    ~LoopBell(); // nobody may ring any more

    // Returns at once; the action comes when the loop has time. However often it rings until then, the action
    // comes once.
    void ring() noexcept;

private:
    class Receiver;
    const std::unique_ptr<Receiver> receiver_;
};

} // namespace qorin
