#include "platform/desktop.h"

#include "core/str.h"
#include "core/trace.h"

#include <QApplication>
#include <QBuffer>
#include <QImageReader>
#include <QThreadPool>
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

// Qt's event loop must be GLib's, since that is the one that hosts without Qt run. The user may have told the
// Qt programs of the desktop otherwise, but has not meant this host.
class GlibAllowed {
public:
    GlibAllowed() { qunsetenv(Variable); }
    ~GlibAllowed()
    {
        if (!forbidden_.isNull())
            qputenv(Variable, forbidden_);
    }
    GlibAllowed(const GlibAllowed&) = delete;
    GlibAllowed& operator=(const GlibAllowed&) = delete;

private:
    static constexpr const char* Variable = "QT_NO_GLIB";
    const QByteArray forbidden_ = qgetenv(Variable);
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
    const GlibAllowed glib;
    QGuiApplication::setDesktopSettingsAware(false);
    // Never deleted, since players may live until the process ends.
    [[maybe_unused]] static const QApplication& kept = *new QApplication(count, arguments);
    // The host's windows are no business of ours: closing the last one of Qt's must not end a message box.
    QGuiApplication::setQuitOnLastWindowClosed(false);
}

bool refuse(std::string_view reason)
{
    traceMessage(reason);
    return false;
}

bool mayUse(const QCoreApplication& application)
{
    if (!qobject_cast<const QApplication*>(&application))
        return refuse("The program's Qt application object is no QApplication, and cannot show widgets");
    if (application.thread() != QThread::currentThread())
        return refuse("This is not the thread on which the program's windows live");
    return true;
}

// Threads of ours may read pictures until they end, which is when the process exits (os/at_exit.h). What is
// made before them goes after them, so Qt's readers are made here.
void prepareImageReaders()
{
    QBuffer nothing;
    QImageReader(&nothing, "png").canRead();
    QThreadPool::globalInstance();
}

bool joinApplication()
{
    if (const QCoreApplication* application = QCoreApplication::instance())
        return mayUse(*application);

    if (qgetenv("QT_QPA_PLATFORM").startsWith("offscreen")) {
        makeApplication(true);
        return true;
    }
    // The probe stays until Qt is connected: an X server that loses its last client starts anew, and refuses
    // connections meanwhile.
    const XProbe probe;
    if (!probe.isConnected())
        return refuse("No X server answers at \"" + Str(qgetenv("DISPLAY")) +
                      "\", which is what DISPLAY names");
    makeApplication(false);
    return true;
}

} // namespace

bool joinDesktop()
{
    const bool isJoined = joinApplication();
    if (isJoined)
        prepareImageReaders();
    return isJoined;
}

} // namespace qorin
