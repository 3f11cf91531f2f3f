#include "platform/x_server.h"

#include <QGuiApplication>

#include <mutex>

namespace qorin {

xcb_connection_t* xConnection()
{
    // Qt may make what it answers at the first call, and the threads that draw a frame ask at the same time.
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const auto* x11 = qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->connection() : nullptr;
}

xcb_window_t rootWindow() { return xcb_setup_roots_iterator(xcb_get_setup(xConnection())).data->root; }

std::optional<QSize> sizeOnServer(xcb_window_t window)
{
    xcb_connection_t* connection = xConnection();
    const XReply<xcb_get_geometry_reply_t> geometry(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, window), nullptr), &std::free);
    if (!geometry)
        return std::nullopt;
    return QSize(geometry->width, geometry->height);
}

XReply<xcb_get_window_attributes_reply_t> attributesOnServer(xcb_window_t window)
{
    xcb_connection_t* connection = xConnection();
    return {
        xcb_get_window_attributes_reply(connection, xcb_get_window_attributes(connection, window), nullptr),
        &std::free};
}

xcb_window_t parentOnServer(xcb_window_t window)
{
    xcb_connection_t* connection = xConnection();
    const XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, window), nullptr), &std::free);
    return tree ? tree->parent : XCB_NONE;
}

std::optional<QPoint> middleOnServer(xcb_window_t window)
{
    xcb_connection_t* connection = xConnection();
    const QSize size = sizeOnServer(window).value_or(QSize());
    const XReply<xcb_translate_coordinates_reply_t> middle(
        xcb_translate_coordinates_reply(
            connection,
            xcb_translate_coordinates(connection, window, rootWindow(),
                                      static_cast<std::int16_t>(size.width() / 2),
                                      static_cast<std::int16_t>(size.height() / 2)),
            nullptr),
        &std::free);
    return middle ? std::optional(QPoint(middle->dst_x, middle->dst_y)) : std::nullopt;
}

xcb_atom_t findAtom(std::string_view name)
{
    xcb_connection_t* connection = xConnection();
    const XReply<xcb_intern_atom_reply_t> reply(
        xcb_intern_atom_reply(connection, xcb_intern_atom(connection, true, name.size(), name.data()),
                              nullptr),
        &std::free);
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

// All questions go out before the first answer is waited for, which takes long when the server is another
// machine.
std::vector<PropertyValues> readProperties(const std::vector<xcb_window_t>& windows, xcb_atom_t property)
{
    constexpr std::uint32_t MaxCount = 10000;
    xcb_connection_t* connection = xConnection();
    std::vector<xcb_get_property_cookie_t> questions;
    for (const xcb_window_t window : windows)
        questions.push_back(xcb_get_property(connection, false, window, property, XCB_ATOM_ANY, 0, MaxCount));
    std::vector<PropertyValues> answers;
    for (const xcb_get_property_cookie_t question : questions) {
        const XReply<xcb_get_property_reply_t> reply(xcb_get_property_reply(connection, question, nullptr),
                                                     &std::free);
        PropertyValues& values = answers.emplace_back();
        if (!reply || reply->format != 32)
            continue;
        const auto* const first = static_cast<const std::uint32_t*>(xcb_get_property_value(reply.get()));
        values.assign(first, first + reply->value_len);
    }
    return answers;
}

PropertyValues readProperty(xcb_window_t window, xcb_atom_t property)
{
    return readProperties({window}, property).front();
}

xcb_window_t childAtPointer(xcb_window_t window)
{
    const XReply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(xConnection(), xcb_query_pointer(xConnection(), window), nullptr),
        &std::free);
    return pointer ? pointer->child : xcb_window_t{XCB_NONE};
}

xcb_window_t focusOnServer()
{
    const XReply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(xConnection(), xcb_get_input_focus(xConnection()), nullptr), &std::free);
    return focus ? focus->focus : xcb_window_t{XCB_NONE};
}

void chooseEvents(xcb_window_t window, std::uint32_t events, bool areWanted)
{
    const auto attributes = attributesOnServer(window);
    if (!attributes)
        return;
    const std::uint32_t others = attributes->your_event_mask & ~events,
                        all = others | (areWanted ? events : 0);
    xcb_change_window_attributes(xConnection(), window, XCB_CW_EVENT_MASK, &all);
}

void flushToServer()
{
    if (xcb_connection_t* const connection = xConnection())
        xcb_flush(connection);
}

std::optional<bool> isDownOnServer(Button button)
{
    xcb_connection_t* const connection = xConnection();
    if (!connection)
        return std::nullopt;
    const XReply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(connection, xcb_query_pointer(connection, rootWindow()), nullptr),
        &std::free);
    if (!pointer)
        return std::nullopt;
    return (pointer->mask & (button == Button::Left ? XCB_BUTTON_MASK_1 : XCB_BUTTON_MASK_3)) != 0;
}

bool isEscapeDownOnServer()
{
    xcb_connection_t* const connection = xConnection();
    if (!connection)
        return false;
    const xcb_keycode_t first = xcb_get_setup(connection)->min_keycode,
                        last = xcb_get_setup(connection)->max_keycode;
    const XReply<xcb_get_keyboard_mapping_reply_t> mapping(
        xcb_get_keyboard_mapping_reply(
            connection,
            xcb_get_keyboard_mapping(connection, first, static_cast<std::uint8_t>(last - first + 1)),
            nullptr),
        &std::free);
    const XReply<xcb_query_keymap_reply_t> held(
        xcb_query_keymap_reply(connection, xcb_query_keymap(connection), nullptr), &std::free);
    if (!mapping || !held)
        return false;
    const xcb_keysym_t* const symbols = xcb_get_keyboard_mapping_keysyms(mapping.get());
    for (int key = first; key <= last; ++key)
        if (symbols[(key - first) * mapping->keysyms_per_keycode] == EscapeSymbol &&
            held->keys[key / 8] >> key % 8 & 1)
            return true;
    return false;
}

} // namespace qorin
