// Some hosts run with a limit for the size of files (`ulimit -f`). The system ends whoever writes beyond it
// by a signal, and the user would lose all that he has not saved. While one of these lives, writing on its
// thread fails instead, as on a full disk.
#pragma once

#include <csignal>
#include <ctime>

namespace qorin {

class NoFileSizeSignal {
public:
    NoFileSizeSignal()
    {
        sigemptyset(&signal_);
        sigaddset(&signal_, SIGXFSZ);
        ::pthread_sigmask(SIG_BLOCK, &signal_, &before_);
    }
    ~NoFileSizeSignal()
    {
        if (sigismember(&before_, SIGXFSZ)) // the host's own affair
            return;
        constexpr std::timespec Now{};
        ::sigtimedwait(&signal_, nullptr, &Now); // it would come as soon as it may
        ::pthread_sigmask(SIG_SETMASK, &before_, nullptr);
    }
    NoFileSizeSignal(const NoFileSizeSignal&) = delete;
    NoFileSizeSignal& operator=(const NoFileSizeSignal&) = delete;

private:
    sigset_t signal_{}, before_{};
};

} // namespace qorin
