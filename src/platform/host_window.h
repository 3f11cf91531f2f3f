// The host's window as the pane needs it: a parent that gives the pane its size. The host may destroy it at
// any time.
#pragma once

#include "platform/input_devices.h"

#include <QDialog>
#include <QWidget>

#include <memory>

namespace qorin {

class HostWindow {
public:
    virtual ~HostWindow() = default;

    // Brings the keys to the pane.
    virtual void focusPane() = 0;
};

// Puts the pane into the window, and lets it follow the window's size for as long as the answer lives. Null
// when there is no such window. The pane's native window must go before the answer does.
std::unique_ptr<HostWindow> enterHostWindow(WId window, QWidget& pane);

// What was painted otherwise reaches an X server with the next round of the event loop.
void flushToServer();

// Whether the X server says so. False without one.
bool isDownOnServer(Button button);

// Shows a dialog that stays above the host's window, whatever toolkit that belongs to.
void showAboveHost(QDialog& dialog, WId hostWindow);

// As if the user had closed them.
void closeDialogsAbove(WId hostWindow);

} // namespace qorin
