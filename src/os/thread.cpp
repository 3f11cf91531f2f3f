#include "os/thread.h"

#include "core/attempt.h"
#include "core/str.h"
#include "core/trace.h"

#include <pthread.h>
#include <signal.h>

namespace qorin {

namespace {

// A new thread inherits the signals that its maker blocks, so they are blocked around its making. The signals
// of a crash stay: were they blocked, the host's crash reporter would never hear of it.
class SignalsBlocked {
public:
    SignalsBlocked()
    {
        sigset_t signals;
        sigfillset(&signals);
        for (const int crash : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT, SIGSYS})
            sigdelset(&signals, crash);
        pthread_sigmask(SIG_BLOCK, &signals, &saved_);
    }
    ~SignalsBlocked() { pthread_sigmask(SIG_SETMASK, &saved_, nullptr); }
    SignalsBlocked(const SignalsBlocked&) = delete;
    SignalsBlocked& operator=(const SignalsBlocked&) = delete;

private:
    sigset_t saved_;
};

// The title is made before the thread is: no memory may be left for it here, where nobody would catch that.
void run(const Str& name, const Str& title, const std::function<void()>& work,
         const std::shared_ptr<TraceOwner>& owner)
{
    const TraceOwnership ownership(owner.get());
    pthread_setname_np(pthread_self(), name.c_str());
    attempt(title, work);
}

} // namespace

Thread::Thread(const char* name, std::function<void()> work)
{
    constexpr std::size_t LongestName = 15;
    const SignalsBlocked signalsBlocked;
    const Str shortName = Str(name).substr(0, LongestName);
    thread_ = std::thread(run, shortName, "The thread '" + shortName + "'", std::move(work),
                          TraceOwnership::current());
}

void Thread::join()
{
    if (thread_.joinable())
        thread_.join();
}

} // namespace qorin
