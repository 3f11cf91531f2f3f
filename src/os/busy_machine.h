// Whether other programs need the processors so much that no worker should be kept to one: there it waits for
// its turn, while another may have nothing to do.
//
// It shows in how long the caller of a loop waits for the last workers. One that is late now and then is no
// sign: on a free machine one loop in a hundred is.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>

namespace qorin {

class BusyMachine {
public:
    // About as long as the system leaves a processor to another program.
    static constexpr std::chrono::milliseconds Late{3};

    // Three late loops in short order make the machine a busy one, until hardly any has been late for a
    // while.
    void noteWait(std::chrono::nanoseconds wait)
    {
        constexpr int WeightOfLate = 16, Most = 40;
        lateness_ = std::clamp(lateness_ + (wait > Late ? WeightOfLate : -1), 0, Most);
        if (lateness_ == 0 || lateness_ == Most)
            isBusy_ = lateness_ == Most;
    }

    // Any thread may ask.
    bool isBusy() const { return isBusy_; }

private:
    int lateness_ = 0;
    std::atomic<bool> isBusy_ = false;
};

} // namespace qorin
