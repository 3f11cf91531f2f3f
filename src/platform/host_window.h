// The host's window as the pane needs it: a parent that gives the pane its size, and that may close or go at
// any time. A pane without one has a whole screen.
#pragma once

#include <QDialog>
#include <QWidget>

#include <functional>
#include <memory>

namespace qorin {

class HostWindow {
public:
    virtual ~HostWindow() = default;

    // Brings the keys to the pane.
    virtual void focusPane() = 0;

    // Whether a dialog of the host has to be answered first. Qt sees to that among its own windows.
    virtual bool isBlocked() const { return false; }

    // Whether what is in it can be on the screen: neither the window is hidden, nor one that it lies in.
    virtual bool isShown() { return true; }

    // The one that it is on, or most of it.
    virtual QScreen& screen() const = 0;
};

// Puts the pane into the window, and lets it follow the window's size for as long as the answer lives. Null
// when there is no such window. The pane's native window must go before the answer does. The pane is asked to
// close when the host closes its window.
std::unique_ptr<HostWindow> enterHostWindow(WId window, QWidget& pane);

// Gives the pane a window of its own, which covers the screen.
std::unique_ptr<HostWindow> enterScreen(QScreen& screen, QWidget& pane);

// For who ends inside an event of his own. QObject::deleteLater waits for a loop of Qt's own, and a GTK or
// X11 host never runs one. The call does not come when the widget has gone before.
void callFromLoop(QWidget& widget, std::function<void()> call);

// Shows a dialog that stays above the host's window, whatever toolkit that belongs to.
void showAboveHost(QDialog& dialog, WId hostWindow);

// For a menu, which is above everything by itself: it closes together with the dialogs.
void assignToHost(QWidget& menu, WId hostWindow);

// As if the user had closed them.
void closeDialogsAbove(WId hostWindow);

} // namespace qorin
