// Questions to the X server, for what Qt does not know: windows of other toolkits, and what happens in them.
// Where there may be no server, ask for the connection first, unless a function says what it does then.
#pragma once

#include "platform/input_devices.h"

#include <QPoint>
#include <QSize>
#include <xcb/xcb.h>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

namespace qorin {

// Null without an X server.
xcb_connection_t* xConnection();

// Null where the server knows no answer, as for a window that has gone.
template <typename Reply>
using XReply = std::unique_ptr<Reply, decltype(&std::free)>;

// What was painted otherwise reaches the server with the next round of the event loop. Does nothing without
// one.
void flushToServer();

xcb_window_t rootWindow();                        // holds all windows of the screen
xcb_window_t parentOnServer(xcb_window_t window); // none for the root
xcb_window_t childAtPointer(xcb_window_t window);
xcb_window_t focusOnServer();
XReply<xcb_get_window_attributes_reply_t> attributesOnServer(xcb_window_t window);
std::optional<QSize> sizeOnServer(xcb_window_t window);
std::optional<QPoint> middleOnServer(xcb_window_t window); // on the screen

// None where nobody has used the name yet.
xcb_atom_t findAtom(std::string_view name);

// None where a window has no such property.
using PropertyValues = std::vector<std::uint32_t>; // windows, atoms or numbers
std::vector<PropertyValues> readProperties(const std::vector<xcb_window_t>& windows, xcb_atom_t property);
PropertyValues readProperty(xcb_window_t window, xcb_atom_t property);

// Whether the server tells of such events in the window. Where that is one of Qt's own, all others that Qt
// has chosen stay.
void chooseEvents(xcb_window_t window, std::uint32_t events, bool areWanted);

constexpr xcb_keysym_t EscapeSymbol = 0xFF1B;

// Whether the server says so. Nothing without one.
std::optional<bool> isDownOnServer(Button button);
bool isEscapeDownOnServer(); // false without one

} // namespace qorin
