// What the tests of this folder share: the event loop, and the platform layer ready for use.
#pragma once

#include "platform/desktop.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <gtest/gtest.h>

namespace qorin {

class DesktopTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(joinDesktop()); }
};

// Runs the event loop until the condition holds. The limit only ends a test that has failed.
template <typename Condition>
bool waitFor(Condition condition)
{
    const QDeadlineTimer limit(20'000);
    while (!condition()) {
        if (limit.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }
    return true;
}

} // namespace qorin
