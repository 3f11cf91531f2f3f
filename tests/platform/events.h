// What the tests of this folder share: the event loop, and the platform layer ready for use.
#pragma once

#include "platform/desktop.h"
#include "tests/event_loop.h"

#include <gtest/gtest.h>

namespace qorin {

class DesktopTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(joinDesktop()); }
};

} // namespace qorin
