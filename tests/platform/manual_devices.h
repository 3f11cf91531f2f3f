// A pointer, keys and a clock that a test moves by hand. They are in place for as long as the object lives.
#pragma once

#include "platform/input_devices.h"

#include <atomic>
#include <set>
#include <utility>

namespace qorin {

class ManualDevices final : public InputDevices {
public:
    ManualDevices() : previous_(replaceInputDevices(this)) {}
    ~ManualDevices() override { replaceInputDevices(previous_); }
    ManualDevices(const ManualDevices&) = delete;
    ManualDevices& operator=(const ManualDevices&) = delete;

    PixelPoint pointer() const override { return position; }
    PixelPoint screenSize() const override { return screen; }
    bool movePointer(PixelPoint point) override
    {
        position = point;
        return true;
    }
    bool isDown(Button button) const override { return buttons.count(button) > 0; }
    bool isKeyDown(int key) const override { return keys.count(key) > 0; }
    // In a window that tells the player nothing.
    void releaseElsewhere()
    {
        buttons.clear();
        presses.push_back({Press::LeftRelease, position});
    }

    void watchPresses(bool) override { presses = {}; }
    std::vector<Press> takePresses() override { return std::exchange(presses, {}); }
    double milliseconds() const override { return time + timePerLook * looks_++; }

    PixelPoint position;
    PixelPoint screen{1920, 1080};
    std::set<Button> buttons;
    std::vector<Press> presses; // outside all panes
    std::set<int> keys;
    double time = 0;
    double timePerLook = 0; // what takes long looks at the clock again and again, on whatever machine

private:
    mutable std::atomic<int> looks_ = 0;
    InputDevices* const previous_;
};

} // namespace qorin
