#include "platform/raw_input.h"

#include "platform/x_server.h"

#include <QGuiApplication>
#include <X11/extensions/XI2.h>
#include <sys/uio.h>
#include <xcb/xcbext.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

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

struct WireEvent {
    std::uint8_t type, extension;
    std::uint16_t sequence;
    std::uint32_t length;
    std::uint16_t eventType, device;
    std::uint32_t time, detail;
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
    SelectEvents selection{.window = rootWindow(), .events = events};
    std::array<iovec, 3> parts{}; // of which XCB uses the first two for itself
    parts[2] = {&selection, sizeof selection};
    const xcb_protocol_request_t request{1, &inputExtension, SelectEventsRequest, true};
    xcb_send_request(connection, 0, &parts[2], &request);
    xcb_flush(connection);
    return found->major_opcode;
}

std::vector<std::uint32_t> wanted; // by each who listens

// The server knows one selection for the whole program.
int selectWanted()
{
    std::uint32_t all = 0;
    for (const std::uint32_t events : wanted)
        all |= events;
    return selectEvents(all);
}

int begin(std::uint32_t events)
{
    wanted.push_back(events);
    return selectWanted();
}

} // namespace

RawInput::RawInput(std::uint32_t events, std::function<void(const Event&)> listener)
    : events_(events),
      listener_(std::move(listener)),
      extension_(begin(events))
{
    if (extension_)
        qApp->installNativeEventFilter(this);
}

RawInput::~RawInput()
{
    wanted.erase(std::ranges::find(wanted, events_));
    selectWanted();
}

bool RawInput::nativeEventFilter(const QByteArray& type, void* message, qintptr* /*result*/)
{
    const auto& event = *static_cast<const WireEvent*>(message);
    if (type == "xcb_generic_event_t" && (event.type & 0x7f) == XCB_GE_GENERIC &&
        event.extension == extension_ && (events_ >> event.eventType & 1))
        listener_({event.eventType, event.time, event.detail});
    return false;
}

} // namespace qorin
