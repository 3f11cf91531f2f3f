// Hears what is pressed in any window of the screen, whoever it belongs to: no window is told what happens in
// another. Nobody should listen for longer than he needs to.
#pragma once

#include "platform/input_devices.h"

#include <QAbstractNativeEventFilter>

namespace qorin {

class PressWatch final : QAbstractNativeEventFilter {
public:
    PressWatch();
    ~PressWatch() override;

    // Since the last call.
    Presses take();

private:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
    void look();

    const int extension_; // by which the server marks these events; 0 when it sends none
    Presses heard_;
    bool isLeftDown_ = false, isRightDown_ = false, isEscapeDown_ = false; // when last looked at
};

} // namespace qorin
