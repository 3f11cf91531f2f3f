#include "platform/press_watch.h"

#include "platform/x_server.h"

#include <X11/extensions/XI2.h>

#include <utility>

namespace qorin {

namespace {

bool isEscape(std::uint32_t keyCode)
{
    xcb_connection_t* const connection = xConnection();
    const XReply<xcb_get_keyboard_mapping_reply_t> mapping(
        xcb_get_keyboard_mapping_reply(
            connection, xcb_get_keyboard_mapping(connection, static_cast<xcb_keycode_t>(keyCode), 1),
            nullptr),
        &std::free);
    return mapping && *xcb_get_keyboard_mapping_keysyms(mapping.get()) == EscapeSymbol;
}

// The server tells which one it is on the mouse, where a left-handed user may have exchanged them.
int buttonFor(std::uint32_t onMouse)
{
    xcb_connection_t* const connection = xConnection();
    const XReply<xcb_get_pointer_mapping_reply_t> mapping(
        xcb_get_pointer_mapping_reply(connection, xcb_get_pointer_mapping(connection), nullptr), &std::free);
    return mapping && onMouse >= 1 && onMouse <= mapping->map_len
               ? xcb_get_pointer_mapping_map(mapping.get())[onMouse - 1]
               : 0;
}

} // namespace

PressWatch::PressWatch()
    : input_(XI_RawKeyPressMask | XI_RawButtonPressMask | XI_RawButtonReleaseMask,
             [this](const RawInput::Event& event) { hear(event); })
{
    look();
    heard_ = {};
}

Presses PressWatch::take()
{
    if (!input_.isHeard())
        look();
    return std::exchange(heard_, {});
}

void PressWatch::hear(const RawInput::Event& event)
{
    if (event.type == XI_RawKeyPress)
        heard_.escape |= isEscape(event.detail);
    else if (event.type == XI_RawButtonPress)
        heard_.right |= buttonFor(event.detail) == XCB_BUTTON_INDEX_3;
    else
        heard_.leftRelease |= buttonFor(event.detail) == XCB_BUTTON_INDEX_1;
}

// On Wayland, and on remote desktops without that extension, nobody tells. There one can only look again and
// again, and a very short press goes unnoticed.
void PressWatch::look()
{
    const InputDevices& devices = inputDevices();
    const auto isDown = [&](Button button) {
        return isDownOnServer(button).value_or(devices.isDown(button));
    };
    const bool wasLeftDown = std::exchange(isLeftDown_, isDown(Button::Left)),
               wasRightDown = std::exchange(isRightDown_, isDown(Button::Right)),
               wasEscapeDown = std::exchange(isEscapeDown_, devices.isKeyDown(key::Escape));
    heard_.leftRelease |= wasLeftDown && !isLeftDown_;
    heard_.right |= !wasRightDown && isRightDown_;
    heard_.escape |= !wasEscapeDown && isEscapeDown_;
}

} // namespace qorin
