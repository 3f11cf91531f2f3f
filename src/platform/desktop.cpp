#include "platform/desktop.h"

#include "core/str.h"

#include <QApplication>
#include <QThread>
#include <X11/Xlib.h>
#include <xcb/xcb.h>

#include <clocale>
#include <memory>

namespace qorin {

namespace {

// Qt sets the process's locale to that of the environment. The host's own printf must not notice.
class LocaleKeeper {
public:
    LocaleKeeper() : locale_(std::setlocale(LC_ALL, nullptr)) {}
    ~LocaleKeeper() { std::setlocale(LC_ALL, locale_.c_str()); }
    LocaleKeeper(const LocaleKeeper&) = delete;
    LocaleKeeper& operator=(const LocaleKeeper&) = delete;

private:
    const Str locale_;
};

// Qt also takes over the process's X error handlers, and ignores errors. That is right for its own
// connection; errors on the host's connections go to the host's handler.
class XErrorHandlers {
public:
    XErrorHandlers()
    {
        hosts_ = XSetErrorHandler(nullptr);
        hostsIo_ = XSetIOErrorHandler(nullptr);
        XSetErrorHandler(hosts_);
        XSetIOErrorHandler(hostsIo_);
    }

    ~XErrorHandlers()
    {
        XSetErrorHandler(handle);
        XSetIOErrorHandler(hostsIo_);
    }

    XErrorHandlers(const XErrorHandlers&) = delete;
    XErrorHandlers& operator=(const XErrorHandlers&) = delete;

private:
    static int handle(Display* display, XErrorEvent* error)
    {
        const auto* x11 = qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
        return x11 && x11->display() == display ? 0 : hosts_(display, error);
    }

    static inline XErrorHandler hosts_ = nullptr;
    XIOErrorHandler hostsIo_ = nullptr;
};

// A connection that shows whether Qt will get one.
class XProbe {
public:
    XProbe() = default;
    ~XProbe() { xcb_disconnect(connection_); }
    XProbe(const XProbe&) = delete;
    XProbe& operator=(const XProbe&) = delete;

    bool isConnected() const { return !xcb_connection_has_error(connection_); }

private:
    xcb_connection_t* const connection_ = xcb_connect(nullptr, nullptr);
};

// The application object keeps references to its arguments, so they live as long as the process.
//
// The X11 platform is asked for by name, since a host that is not made with Qt can only hand over X11
// windows, also on a Wayland desktop. The theme is a name that no theme has: one that loads GTK 3 would kill
// a GTK 4 host, and the user's environment may ask for it.
void makeApplication(bool offscreen)
{
    static char name[] = "qorin3dsharp";
    static char themeOption[] = "-platformtheme";
    static char theme[] = "none";
    static char platformOption[] = "-platform";
    static char platform[] = "xcb";
    static char* arguments[] = {name, themeOption, theme, platformOption, platform, nullptr};
    static int count = offscreen ? 3 : 5;

    const LocaleKeeper locale;
    const XErrorHandlers errorHandlers;
    QGuiApplication::setDesktopSettingsAware(false);
    // Never deleted, since players may live until the process ends.
    [[maybe_unused]] static const QApplication& kept = *new QApplication(count, arguments);
    // The host's windows are no business of ours: closing the last one of Qt's must not end a message box.
    QGuiApplication::setQuitOnLastWindowClosed(false);
}

} // namespace

bool joinDesktop()
{
    if (const QCoreApplication* application = QCoreApplication::instance())
        return qobject_cast<const QApplication*>(application) &&
               application->thread() == QThread::currentThread();

    if (qgetenv("QT_QPA_PLATFORM").startsWith("offscreen")) {
        makeApplication(true);
        return true;
    }
    // The probe stays until Qt is connected: an X server that loses its last client starts anew, and refuses
    // connections meanwhile.
    const XProbe probe;
    if (!probe.isConnected())
        return false;
    makeApplication(false);
    return true;
}

} // namespace qorin
