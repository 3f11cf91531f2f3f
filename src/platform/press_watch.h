// Hears what is pressed in any window of the screen.
#pragma once

#include "platform/input_devices.h"
#include "platform/raw_input.h"

namespace qorin {

class PressWatch {
public:
    PressWatch();

    // Since the last call.
    Presses take();

private:
    void hear(const RawInput::Event& event);
    void look();

    const RawInput input_;
    Presses heard_;
    bool isLeftDown_ = false, isRightDown_ = false, isEscapeDown_ = false; // when last looked at
};

} // namespace qorin
