#include "platform/host_window.h"

#include "platform/raw_input.h"
#include "platform/x_server.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QFocusEvent>
#include <QPointer>
#include <QScreen>
#include <QWindow>
#include <X11/extensions/XI2.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace qorin {

namespace {

// A widget of a Qt host. The pane is its child and dies with it.
class QtHostWindow final : public QObject, public HostWindow {
public:
    QtHostWindow(QWidget& host, QWidget& pane) : pane_(pane)
    {
        pane.setParent(&host);
        putIntoTabOrder(host);
        pane.setGeometry(host.rect());
        host.installEventFilter(this);
    }

    void focusPane() override { pane_.setFocus(); }
    QScreen& screen() const override { return *pane_.screen(); }

protected:
    bool eventFilter(QObject* host, QEvent* event) override
    {
        if (event->type() == QEvent::Resize)
            pane_.setGeometry(static_cast<QWidget*>(host)->rect());
        else if (event->type() == QEvent::Hide && !event->spontaneous()) // which minimising it is
            pane_.close();
        return false;
    }

private:
    // At the host's place, not behind all that its window has already. Qt orders only widgets that Tab
    // reaches.
    void putIntoTabOrder(QWidget& host)
    {
        const Qt::FocusPolicy policy = host.focusPolicy();
        host.setFocusPolicy(Qt::TabFocus);
        QWidget::setTabOrder(&host, &pane_);
        host.setFocusPolicy(policy);
    }

    QWidget& pane_;
};

class ScreenWindow final : public HostWindow, QAbstractNativeEventFilter {
public:
    ScreenWindow(QScreen& screen, QWidget& pane) : pane_(pane)
    {
        pane.setWindowFlag(Qt::FramelessWindowHint);
        pane.setAttribute(Qt::WA_QuitOnClose, false); // the host's own windows decide when it ends
        pane.setGeometry(screen.geometry());          // there may be no window manager that does it
        pane.setWindowState(Qt::WindowFullScreen);
        qApp->installNativeEventFilter(this);
    }

    void focusPane() override
    {
        pane_.activateWindow();
        pane_.setFocus();
    }

    QScreen& screen() const override { return *pane_.screen(); }

private:
    // A window manager takes the keys while one of its own is held, and gives them back. Qt would call that a
    // loss, but it is what menus do.
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* /*result*/) override
    {
        const auto& event = *static_cast<const xcb_focus_out_event_t*>(message);
        if (type != "xcb_generic_event_t" || (event.response_type & 0x7f) != XCB_FOCUS_OUT ||
            event.event != pane_.internalWinId() || event.mode != XCB_NOTIFY_MODE_GRAB)
            return false;
        QFocusEvent loan(QEvent::FocusOut, Qt::PopupFocusReason);
        QCoreApplication::sendEvent(&pane_, &loan);
        return true;
    }

    QWidget& pane_;
};

// The one among the window and those around it that stands for all of them: the one that the window manager
// has marked or, where there is none, the outermost. None when the window has gone.
xcb_window_t findTopWindow(xcb_window_t window)
{
    const xcb_atom_t mark = findAtom("WM_STATE");
    for (auto parent = parentOnServer(window); parent != XCB_NONE; parent = parentOnServer(window)) {
        if (parent == rootWindow() || !readProperty(window, mark).empty())
            return window;
        window = parent;
    }
    return XCB_NONE;
}

// Whether the pointer is in the window, and neither in another one above it nor in a pane.
bool isAtPointer(xcb_window_t window)
{
    bool isInside = false;
    for (xcb_window_t at = childAtPointer(rootWindow()); at != XCB_NONE; at = childAtPointer(at)) {
        isInside |= at == window;
        if (QWidget::find(at))
            return false;
    }
    return isInside;
}

// As if the focus came from another program.
void tellOfFocus(xcb_window_t window)
{
    union {
        xcb_focus_in_event_t gain;
        char bytes[32]; // which every event has
    } event{};
    event.gain.response_type = XCB_FOCUS_IN;
    event.gain.detail = XCB_NOTIFY_DETAIL_ANCESTOR;
    event.gain.event = window;
    xcb_send_event(xConnection(), false, window, XCB_EVENT_MASK_FOCUS_CHANGE, event.bytes);
}

bool hasModalDialog(xcb_window_t top)
{
    const PropertyValues windows = readProperty(rootWindow(), findAtom("_NET_CLIENT_LIST"));
    const std::vector<PropertyValues> owners = readProperties(windows, XCB_ATOM_WM_TRANSIENT_FOR);
    std::vector<xcb_window_t> dialogs;
    for (std::size_t i = 0; i < windows.size(); ++i)
        if (std::ranges::count(owners[i], top))
            dialogs.push_back(windows[i]);
    const xcb_atom_t modal = findAtom("_NET_WM_STATE_MODAL");
    return std::ranges::any_of(
        readProperties(dialogs, findAtom("_NET_WM_STATE")),
        [=](const PropertyValues& states) { return std::ranges::count(states, modal) > 0; });
}

// The host has closed the window, or has destroyed it.
bool isEndOf(const xcb_generic_event_t& event, xcb_window_t window)
{
    switch (event.response_type & 0x7f) {
    case XCB_UNMAP_NOTIFY:
        return reinterpret_cast<const xcb_unmap_notify_event_t&>(event).window == window;
    case XCB_DESTROY_NOTIFY:
        return reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window == window;
    default:
        return false;
    }
}

// Has the server tell when the window is moved, shown, hidden, put into another one or destroyed.
void askForChanges(xcb_window_t window) { chooseEvents(window, XCB_EVENT_MASK_STRUCTURE_NOTIFY, true); }

// The one that has been shown, hidden or put into another one, if any.
xcb_window_t findChanged(const xcb_generic_event_t& event)
{
    switch (event.response_type & 0x7f) {
    case XCB_MAP_NOTIFY:
        return reinterpret_cast<const xcb_map_notify_event_t&>(event).window;
    case XCB_UNMAP_NOTIFY:
        return reinterpret_cast<const xcb_unmap_notify_event_t&>(event).window;
    case XCB_REPARENT_NOTIFY:
        return reinterpret_cast<const xcb_reparent_notify_event_t&>(event).window;
    default:
        return XCB_NONE;
    }
}

// Whether a window can be on the screen. Each that it lies in may be hidden, and may belong to another
// program, so only the server knows. It tells of changes, since asking it takes long when it is another
// machine.
class Viewability {
public:
    explicit Viewability(xcb_window_t window) : window_(window) {}

    bool get()
    {
        if (watched_.empty())
            look();
        return isViewable_;
    }

    void hear(const xcb_generic_event_t& event)
    {
        if (std::ranges::count(watched_, findChanged(event)))
            watched_.clear();
    }

private:
    // Asks to be told first, and no change comes between.
    void look()
    {
        for (auto window = window_; window != XCB_NONE && window != rootWindow();
             window = parentOnServer(window)) {
            askForChanges(window);
            watched_.push_back(window);
        }
        const auto attributes = attributesOnServer(window_);
        isViewable_ = attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE;
    }

    const xcb_window_t window_;
    std::vector<xcb_window_t> watched_; // this one and those around it; empty after a change
    bool isViewable_ = false;
};

// Any other window on the X server. Qt knows neither its size nor its end, so the server is asked to tell
// them.
class X11HostWindow final : public HostWindow, QAbstractNativeEventFilter {
public:
    X11HostWindow(xcb_window_t host, QWidget& pane)
        : host_(host),
          qtHost_(QWindow::fromWinId(host)),
          pane_(pane),
          viewability_(static_cast<xcb_window_t>(pane.winId())) // which makes the native window
    {
        qApp->installNativeEventFilter(this);
        askForChanges(host);
        hearKeys(false);
        pane.windowHandle()->setParent(qtHost_.get());
        if (const auto size = sizeOnServer(host))
            fill(*size);
    }

    // Neither Qt nor a window manager hands the focus to a window inside a foreign one.
    void focusPane() override
    {
        isLent_ = false;
        pane_.setFocus();
        hearKeys(true);
        xcb_set_input_focus(xConnection(), XCB_INPUT_FOCUS_PARENT, static_cast<xcb_window_t>(pane_.winId()),
                            XCB_CURRENT_TIME);
        xcb_flush(xConnection());
    }

    // Other toolkits keep the mouse from their own windows only.
    bool isBlocked() const override
    {
        const xcb_window_t top = findTopWindow(host_);
        return top != XCB_NONE && hasModalDialog(top);
    }

    // Qt only knows whether the pane itself is hidden.
    bool isShown() override { return viewability_.get(); }

    // Qt takes the pane to be in the first one's corner.
    QScreen& screen() const override
    {
        const auto middle = middleOnServer(host_);
        for (QScreen* const screen : QGuiApplication::screens()) {
            const QRect place = screen->geometry(); // begins at a pixel, but is as large as it has points
            if (middle && QRect(place.topLeft(), place.size() * screen->devicePixelRatio()).contains(*middle))
                return *screen;
        }
        return *pane_.screen();
    }

private:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* /*result*/) override
    {
        if (type != "xcb_generic_event_t")
            return false;
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        if ((event->response_type & 0x7f) == XCB_CONFIGURE_NOTIFY) {
            const auto* change = static_cast<const xcb_configure_notify_event_t*>(message);
            if (change->window == host_)
                fill(QSize(change->width, change->height));
        }
        // Qt still has what was painted, and would show that without a word.
        if ((event->response_type & 0x7f) == XCB_EXPOSE &&
            static_cast<const xcb_expose_event_t*>(message)->window == pane_.internalWinId())
            pane_.update();
        viewability_.hear(*event);
        if (const int kind = event->response_type & 0x7f; kind == XCB_FOCUS_IN || kind == XCB_FOCUS_OUT)
            focusChanged(reinterpret_cast<const xcb_focus_in_event_t&>(*event));
        if (isEndOf(*event, host_))
            pane_.close();
        return false;
    }

    void focusChanged(const xcb_focus_in_event_t& change)
    {
        if (isEndOfLoan(change))
            return focusPane();
        if (change.event != pane_.internalWinId())
            return;
        const bool isHere = hasFocus();
        hearKeys(isHere);
        if (!isHere && change.detail != XCB_NOTIFY_DETAIL_POINTER && isElsewhere(focusOnServer()))
            lend();
        // Tk does not listen when the focus comes from inside its window. But since a menu of the player has
        // been open, it may take its program to have none.
        if (!isHere && change.detail == XCB_NOTIFY_DETAIL_ANCESTOR)
            tellOfFocus(findTopWindow(host_));
    }

    bool isOfHost(xcb_window_t window) const
    {
        const std::uint32_t programBits = ~xcb_get_setup(xConnection())->resource_id_mask;
        return (window & programBits) == (findTopWindow(host_) & programBits);
    }

    // In a dialog of the player, or in another program. What the host does with its own windows is up to it.
    bool isElsewhere(xcb_window_t focus) const
    {
        return !isOfHost(focus) && findTopWindow(focus) != findTopWindow(host_);
    }

    // When the user comes back, the window manager gives the focus to the host's window, and the next keys
    // would go to a field there.
    void lend()
    {
        isLent_ = true;
        chooseEvents(findTopWindow(host_), XCB_EVENT_MASK_FOCUS_CHANGE, true);
        xcb_flush(xConnection());
    }

    bool isEndOfLoan(const xcb_focus_in_event_t& change)
    {
        return isLent_ && (change.response_type & 0x7f) == XCB_FOCUS_IN &&
               change.event == findTopWindow(host_) && isOfHost(focusOnServer()) && isShown() &&
               !QApplication::activeModalWidget();
    }

    // The server brings the keys to the window beneath the pointer when one around it has the focus.
    void hearKeys(bool areWanted)
    {
        chooseEvents(static_cast<xcb_window_t>(pane_.winId()),
                     XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE, areWanted);
    }

    // The host's toolkit takes its window to have the focus still, and does not bring it back when the user
    // presses beside the pane. What has got the focus since the press keeps it.
    void buttonPressed(const RawInput::Event& press)
    {
        constexpr std::uint32_t RealButtons = 3;
        if (press.detail > RealButtons || !(isLent_ || hasFocus()))
            return;
        const xcb_window_t top = findTopWindow(host_);
        if (!isAtPointer(top) || std::exchange(isLent_, false))
            return;
        xcb_set_input_focus(xConnection(), XCB_INPUT_FOCUS_PARENT, top, press.time);
        xcb_flush(xConnection());
    }

    bool hasFocus() const { return focusOnServer() == pane_.internalWinId(); }

    // The server counts in device pixels. Rounding up leaves no uncovered line.
    void fill(QSize size)
    {
        const double scale = pane_.devicePixelRatioF();
        pane_.setGeometry(0, 0, static_cast<int>(std::ceil(size.width() / scale)),
                          static_cast<int>(std::ceil(size.height() / scale)));
    }

    const xcb_window_t host_;
    const std::unique_ptr<QWindow> qtHost_;
    QWidget& pane_;
    Viewability viewability_;
    bool isLent_ = false; // the focus, until the user comes back
    const RawInput presses_{XI_RawButtonPressMask,
                            [this](const RawInput::Event& press) { buttonPressed(press); }};
};

} // namespace

std::unique_ptr<HostWindow> enterScreen(QScreen& screen, QWidget& pane)
{
    return std::make_unique<ScreenWindow>(screen, pane);
}

std::unique_ptr<HostWindow> enterHostWindow(WId window, QWidget& pane)
{
    if (QWidget* host = QWidget::find(window))
        return std::make_unique<QtHostWindow>(*host, pane);
    if (xConnection() && sizeOnServer(static_cast<xcb_window_t>(window)))
        return std::make_unique<X11HostWindow>(static_cast<xcb_window_t>(window), pane);
    return nullptr;
}

void callFromLoop(QWidget& widget, std::function<void()> call)
{
    QMetaObject::invokeMethod(
        qApp,
        [caller = QPointer<QWidget>(&widget), call = std::move(call)] {
            if (caller)
                call();
        },
        Qt::QueuedConnection);
}

namespace {

constexpr const char* HostProperty = "qorinHostWindow";

} // namespace

void assignToHost(QWidget& dialog, WId hostWindow) { dialog.setProperty(HostProperty, hostWindow); }

void showAboveHost(QDialog& dialog, WId hostWindow)
{
    assignToHost(dialog, hostWindow);
    // Not as a child of the host's widget, which may be destroyed while the dialog is open.
    if (const QWidget* host = QWidget::find(hostWindow)) {
        dialog.winId(); // makes the native window
        dialog.windowHandle()->setTransientParent(host->window()->windowHandle());
        return dialog.show();
    }
    dialog.show();
    if (!xConnection())
        return;

    // Qt names only windows of its own to the window manager, and does so while it shows them.
    const xcb_window_t host = findTopWindow(static_cast<xcb_window_t>(hostWindow));
    if (host == XCB_NONE)
        return;
    xcb_change_property(xConnection(), XCB_PROP_MODE_REPLACE, static_cast<xcb_window_t>(dialog.winId()),
                        XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, 32, 1, &host);
    xcb_flush(xConnection());
}

void closeDialogsAbove(WId hostWindow)
{
    for (QWidget* const widget : QApplication::topLevelWidgets())
        if (const QVariant host = widget->property(HostProperty); host.isValid() && host == hostWindow)
            widget->close();
}

} // namespace qorin
