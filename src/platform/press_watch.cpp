#include "platform/press_watch.h"

#include "platform/x_server.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <X11/extensions/XI2.h>

#include <algorithm>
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
std::optional<Button> buttonFor(std::uint32_t onMouse)
{
    xcb_connection_t* const connection = xConnection();
    const XReply<xcb_get_pointer_mapping_reply_t> mapping(
        xcb_get_pointer_mapping_reply(connection, xcb_get_pointer_mapping(connection), nullptr), &std::free);
    if (!mapping || onMouse < 1 || onMouse > mapping->map_len)
        return std::nullopt;
    switch (xcb_get_pointer_mapping_map(mapping.get())[onMouse - 1]) {
    case XCB_BUTTON_INDEX_1:
        return Button::Left;
    case XCB_BUTTON_INDEX_3:
        return Button::Right;
    default:
        return std::nullopt;
    }
}

PressWatch* watching = nullptr; // of which there is one at a time

} // namespace

std::optional<Button> buttonOf(const QMouseEvent& event)
{
    if (event.button() == Qt::LeftButton)
        return Button::Left;
    return event.button() == Qt::RightButton ? std::optional(Button::Right) : std::nullopt;
}

PressWatch::PressWatch()
    : input_(XI_RawKeyPressMask | XI_RawButtonPressMask | XI_RawButtonReleaseMask,
             [this](const RawInput::Event& event) { hear(event); })
{
    look();
    heard_.clear();
    qApp->installEventFilter(this);
    watching = this;
}

PressWatch::~PressWatch() { watching = nullptr; }

// What the server tells comes before the events in Qt's windows: a busy player may ask in between. By the
// next time, these have come.
std::vector<Press> PressWatch::take()
{
    if (!input_.isHeard())
        look();
    const auto end = std::ranges::find(heard_, false, &Heard::isSure);
    const std::vector<Press> presses(heard_.begin(), end);
    heard_.erase(heard_.begin(), end);
    for (Heard& heard : heard_)
        heard.isSure = true;
    return presses;
}

void PressWatch::leaveToPane(const QMouseEvent& event)
{
    if (!watching)
        return;
    // Where a button goes down, its release is told, too.
    const bool isPress = event.type() != QEvent::MouseButtonRelease;
    const auto known = std::ranges::find_if(watching->heard_, [&](const Heard& heard) {
        return heard.isAbout(event) || (isPress && event.button() == Qt::LeftButton &&
                                        heard.what == Press::LeftRelease && heard.time > event.timestamp());
    });
    if (known != watching->heard_.end())
        watching->heard_.erase(known);
}

void PressWatch::hear(const RawInput::Event& event)
{
    const PixelPoint pointer = inputDevices().pointer(); // by now: the server does not say where it was
    if (event.type == XI_RawKeyPress) {
        if (isEscape(event.detail))
            heard_.push_back({{Press::Escape, pointer}, event.time, true});
    } else if (const auto button = buttonFor(event.detail))
        hear(*button, event.type == XI_RawButtonPress, {{{}, pointer}, event.time, false});
}

bool PressWatch::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType()) // which hears of everything first
        return false;
    if (const auto* const mouse = dynamic_cast<const QMouseEvent*>(event))
        hear(*mouse);
    else if (const auto* const key = dynamic_cast<const QKeyEvent*>(event);
             key && key->type() == QEvent::KeyPress && key->key() == Qt::Key_Escape)
        heard_.push_back({{Press::Escape, inputDevices().pointer()}, key->timestamp(), true});
    return false;
}

// The server may have told of it before, but only Qt tells where it was.
void PressWatch::hear(const QMouseEvent& event)
{
    const auto button = buttonOf(event);
    if (!button)
        return;
    const QPoint point = event.globalPosition().toPoint();
    const Heard told{{{}, {point.x(), point.y()}}, event.timestamp(), true};
    const auto known = std::ranges::find_if(heard_, [&](const Heard& heard) { return heard.isAbout(event); });
    if (known != heard_.end()) {
        known->pointer = told.pointer;
        known->isSure = true;
    } else if (!input_.isHeard())
        hear(*button, event.type() != QEvent::MouseButtonRelease, told);
}

bool PressWatch::Heard::isAbout(const QMouseEvent& event) const
{
    return time == event.timestamp() &&
           what == (event.button() == Qt::LeftButton ? Press::LeftRelease : Press::RightPress);
}

void PressWatch::hear(Button button, bool isDown, const Heard& details)
{
    bool& wasDown = button == Button::Left ? isLeftDown_ : isRightDown_;
    if (std::exchange(wasDown, isDown) == isDown || isDown != (button == Button::Right))
        return;
    heard_.push_back(details);
    heard_.back().what = isDown ? Press::RightPress : Press::LeftRelease;
}

// On Wayland, and on remote desktops without that extension, nobody tells of other programs' windows. There
// one can only look again and again, and a very short press goes unnoticed.
void PressWatch::look()
{
    const InputDevices& devices = inputDevices();
    const PixelPoint pointer = devices.pointer();
    for (const Button button : {Button::Left, Button::Right})
        hear(button, isDownOnServer(button).value_or(devices.isDown(button)), {{{}, pointer}, 0, true});
    if (!std::exchange(isEscapeDown_, devices.isKeyDown(key::Escape)) && isEscapeDown_)
        heard_.push_back({{Press::Escape, pointer}, 0, true});
}

} // namespace qorin
