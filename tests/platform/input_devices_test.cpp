#include "tests/platform/events.h"
#include "tests/platform/manual_devices.h"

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

TEST_F(DesktopTest, PointerGoesWhereADragPutsIt)
{
    InputDevices& devices = inputDevices();
    const PixelPoint screen = devices.screenSize();
    for (const PixelPoint point : {PixelPoint{30, 40}, PixelPoint{screen.x / 2, screen.y / 2}}) {
        EXPECT_TRUE(devices.movePointer(point));
        EXPECT_EQ(devices.pointer(), point);
    }
}

} // namespace
} // namespace qorin
