#include "os/clock_timer.h"

#include "os/flag.h"

#include <algorithm>

namespace qorin {

namespace {

class Beats : public StopableCommand {
public:
    Beats(std::chrono::milliseconds period, IEvent& event)
        : period_(std::max(period, std::chrono::milliseconds(1))),
          event_(event)
    {
    }

    void execute() override
    {
        for (auto next = start_ + period_; !stopped_.waitUntil(next); next += period_)
            event_.pulse();
    }

    void stop() override { stopped_.raise(); }

private:
    std::chrono::milliseconds period_;
    IEvent& event_;
    Flag stopped_;
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

} // namespace

ClockTimer::ClockTimer(std::chrono::milliseconds period, IEvent& event)
    : beats_("qorin clock", std::make_unique<Beats>(period, event))
{
}

} // namespace qorin
