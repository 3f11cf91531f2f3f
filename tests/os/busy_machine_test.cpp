#include "os/busy_machine.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// Loops of which every so manieth one is late.
void note(BusyMachine& machine, int loops, int lateEvery)
{
    for (int i = 1; i <= loops; ++i)
        machine.noteWait(i % lateEvery == 0 ? 2 * BusyMachine::Late : BusyMachine::Late / 2);
}

TEST(BusyMachine, IsToldFromOneThatIsLateNowAndThen)
{
    BusyMachine machine;
    note(machine, 1000, 50);
    EXPECT_FALSE(machine.isBusy());
    note(machine, 8, 2);
    EXPECT_TRUE(machine.isBusy());
}

// Workers that are kept to no processor are late less often, and would be kept to one again at once.
TEST(BusyMachine, IsBusyUntilItHasBeenQuietForAWhile)
{
    BusyMachine machine;
    note(machine, 3, 1);
    note(machine, 1000, 10);
    EXPECT_TRUE(machine.isBusy());
    note(machine, 100, 200);
    EXPECT_FALSE(machine.isBusy());
    note(machine, 1, 1);
    EXPECT_FALSE(machine.isBusy());
}

} // namespace
} // namespace qorin
