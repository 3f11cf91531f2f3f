#include "platform/press_watch.h"

#include "platform/host_window.h"

#include <QGuiApplication>
#include <X11/extensions/XI2.h>
#include <sys/uio.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>

namespace qorin {

namespace {

// Requests and events of the extension XInput 2, as they go over the wire. The library for them would be one
// more package for these two.
xcb_extension_t inputExtension{"XInputExtension", 0};

struct SelectEvents {
    std::uint8_t extension = 0, request = 0; // which XCB fills in, and the length
    std::uint16_t length = 0;
    xcb_window_t window = XCB_NONE;
    std::uint16_t maskCount = 1, unused = 0;
    std::uint16_t device = XIAllMasterDevices, maskLength = 1;
    std::uint32_t events = 0;
};

struct RawEvent {
    std::uint8_t type, extension;
    std::uint16_t sequence;
    std::uint32_t length;
    std::uint16_t eventType, device;
    std::uint32_t time, detail; // a key or a button
};

// Qt has told the server by which version of the extension it goes. Answers the extension's number, or 0.
int selectEvents(std::uint32_t events)
{
    constexpr std::uint8_t SelectEventsRequest = 46;
    xcb_connection_t* const connection = xConnection();
    const xcb_query_extension_reply_t* const found =
        connection ? xcb_get_extension_data(connection, &inputExtension) : nullptr;
    if (!found || !found->present)
        return 0;
    SelectEvents selection{.window = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root,
                           .events = events};
    std::array<iovec, 3> parts{}; // of which XCB uses the first two for itself
    parts[2] = {&selection, sizeof selection};
    const xcb_protocol_request_t request{1, &inputExtension, SelectEventsRequest, true};
    xcb_send_request(connection, 0, &parts[2], &request);
    xcb_flush(connection);
    return found->major_opcode;
}

template <typename Reply>
using XReply = std::unique_ptr<Reply, decltype(&std::free)>;

bool isEscape(std::uint32_t keyCode)
{
    constexpr xcb_keysym_t Escape = 0xFF1B;
    xcb_connection_t* const connection = xConnection();
    const XReply<xcb_get_keyboard_mapping_reply_t> mapping(
        xcb_get_keyboard_mapping_reply(
            connection, xcb_get_keyboard_mapping(connection, static_cast<xcb_keycode_t>(keyCode), 1),
            nullptr),
        &std::free);
    return mapping && *xcb_get_keyboard_mapping_keysyms(mapping.get()) == Escape;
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
    : extension_(selectEvents(XI_RawKeyPressMask | XI_RawButtonPressMask | XI_RawButtonReleaseMask))
{
    look();
    heard_ = {};
    if (extension_)
        qApp->installNativeEventFilter(this);
}

PressWatch::~PressWatch()
{
    if (extension_)
        selectEvents(0);
}

Presses PressWatch::take()
{
    if (!extension_)
        look();
    return std::exchange(heard_, {});
}

bool PressWatch::nativeEventFilter(const QByteArray& type, void* message, qintptr* /*result*/)
{
    const auto& event = *static_cast<const RawEvent*>(message);
    if (type != "xcb_generic_event_t" || (event.type & 0x7f) != XCB_GE_GENERIC ||
        event.extension != extension_)
        return false;
    switch (event.eventType) {
    case XI_RawKeyPress:
        heard_.escape |= isEscape(event.detail);
        return true;
    case XI_RawButtonPress:
        heard_.right |= buttonFor(event.detail) == XCB_BUTTON_INDEX_3;
        return true;
    case XI_RawButtonRelease:
        heard_.leftRelease |= buttonFor(event.detail) == XCB_BUTTON_INDEX_1;
        return true;
    default:
        return false;
    }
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
