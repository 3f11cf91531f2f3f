#include "core/str.h"
#include "os/at_exit.h"
#include "os/thread.h"
#include "tests/trace_recorder.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <stdexcept>

namespace qorin {
namespace {

bool blocks(int signal)
{
    sigset_t signals;
    pthread_sigmask(SIG_BLOCK, nullptr, &signals);
    return sigismember(&signals, signal);
}

TEST(Thread, LeavesTheSignalsToTheHost)
{
    bool quit = false, crash = true;
    {
        const Thread thread("test", [&] {
            quit = blocks(SIGINT);
            crash = blocks(SIGSEGV);
        });
    }
    EXPECT_TRUE(quit);
    EXPECT_FALSE(crash);
    EXPECT_FALSE(blocks(SIGINT)) << "the thread that makes others keeps its signals";
}

TEST(Thread, TellsWhatItsWorkThrows)
{
    const TraceRecorder trace;
    Thread("a thread with a long name", [] { throw std::runtime_error("no paper"); }).join();
    EXPECT_EQ(trace.messages, std::vector<Str>{"The thread 'a thread with a' has failed: no paper"});
}

// Runs the function in a process of its own.
int exitCodeOf(const std::function<void()>& function)
{
    const pid_t child = ::fork();
    if (child == 0) {
        function();
        std::exit(0);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST(AtExit, LeavesForkedProcessesAlone)
{
    const int code = exitCodeOf([] {
        static const AtExit end([] { ::_exit(7); });
        if (exitCodeOf([] {}) != 0)
            ::_exit(1);
    });
    EXPECT_EQ(code, 7);
}

} // namespace
} // namespace qorin
