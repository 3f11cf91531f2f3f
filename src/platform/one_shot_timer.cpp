#include "platform/one_shot_timer.h"

#include "core/attempt.h"

#include <QBasicTimer>
#include <QDeadlineTimer>
#include <QObject>
#include <QTimerEvent>

#include <algorithm>
#include <utility>

namespace qorin {

class OneShotTimer::Shot : public QObject {
public:
    explicit Shot(std::function<void()> action)
        : action_(std::make_shared<std::function<void()>>(std::move(action)))
    {
    }

    void start(int milliseconds)
    {
        const int delay = std::max(milliseconds, 1);
        due_ = QDeadlineTimer(delay, Qt::PreciseTimer);
        timer_.start(delay, Qt::PreciseTimer, this);
    }

    void startWithin(int milliseconds)
    {
        if (!timer_.isActive() || due_.remainingTime() > milliseconds)
            start(milliseconds);
    }

    void stop() { timer_.stop(); }

protected:
    void timerEvent(QTimerEvent* event) override
    {
        if (event->timerId() != timer_.timerId())
            return;
        timer_.stop();
        // The action may destroy this timer, and must not be freed while it runs.
        attempt("A timer", [action = action_] { (*action)(); });
    }

private:
    std::shared_ptr<std::function<void()>> action_;
    QBasicTimer timer_;
    QDeadlineTimer due_;
};

OneShotTimer::OneShotTimer(std::function<void()> action) : shot_(std::make_unique<Shot>(std::move(action))) {}
OneShotTimer::~OneShotTimer() = default;
void OneShotTimer::start(int milliseconds) { shot_->start(milliseconds); }
void OneShotTimer::startWithin(int milliseconds) { shot_->startWithin(milliseconds); }
void OneShotTimer::stop() { shot_->stop(); }

} // namespace qorin
