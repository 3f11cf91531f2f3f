// Hears of keys and buttons in any window of the screen, whoever it belongs to: no window is told what
// happens in another. Nobody should listen to keys for longer than he needs to.
#pragma once

#include <QAbstractNativeEventFilter>

#include <cstdint>
#include <functional>

namespace qorin {

class RawInput final : QAbstractNativeEventFilter {
public:
    // `detail` is the code of a key, or the number of a button. The wheel has those from 4 on.
    struct Event {
        int type;           // XI_RawKeyPress and others
        std::uint32_t time; // of the server
        std::uint32_t detail;
    };

    // `events` are masks, as XI_RawKeyPressMask.
    RawInput(std::uint32_t events, std::function<void(const Event&)> listener);
    ~RawInput() override;

    // Not on Wayland, nor on remote desktops without the extension XInput 2.
    bool isHeard() const { return extension_ != 0; }

private:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

    const std::uint32_t events_;
    const std::function<void(const Event&)> listener_;
    const int extension_; // by which the server marks these events; 0 when it sends none
};

} // namespace qorin
