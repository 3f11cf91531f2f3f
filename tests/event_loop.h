// The event loop, for tests that wait for something to happen in it.
#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>

namespace qorin {

// Runs the event loop until the condition holds. The limit only ends a test that has failed.
template <typename Condition>
bool waitFor(Condition condition, int milliseconds = 20'000)
{
    const QDeadlineTimer limit(milliseconds);
    while (!condition()) {
        if (limit.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }
    return true;
}

} // namespace qorin
