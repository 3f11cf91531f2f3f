#include "tests/platform/manual_devices.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(InputDevices, AreATestsOwnForAsLongAsItWants)
{
    const InputDevices* real = &inputDevices();
    {
        ManualDevices outer;
        {
            ManualDevices devices;
            devices.buttons = {Button::Left};
            devices.position = {30, 40};
            devices.time += 12.5;
            EXPECT_TRUE(inputDevices().isDown(Button::Left));
            EXPECT_EQ(inputDevices().pointer(), (PixelPoint{30, 40}));
            EXPECT_EQ(inputDevices().milliseconds(), 12.5);
        }
        EXPECT_EQ(&inputDevices(), &outer);
    }
    EXPECT_EQ(&inputDevices(), real);
}

} // namespace
} // namespace qorin
