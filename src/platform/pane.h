// The player's part of the host's window. It fills the window and follows its size, whatever toolkit the host
// is made with, and tells its listener what the user does in it.
#pragma once

#include "pictures/picture24.h"
#include "platform/cursor.h"
#include "platform/figures.h"
#include "platform/input_devices.h"

#include <memory>
#include <optional>

namespace qorin {

// Points are in the pane. A double click comes as two presses. A key that is held comes down again and again,
// and comes up once, at the latest when the focus is lost.
class PaneListener {
public:
    virtual ~PaneListener() = default;
    virtual void buttonPressed(Button /*button*/, PixelPoint /*point*/) {}
    virtual void buttonReleased(Button /*button*/, PixelPoint /*point*/) {}
    virtual void pointerMoved(PixelPoint /*point*/) {}
    virtual void pointerLeft() {}
    virtual void wheelTurned(int /*steps*/) {} // away from the user, or towards him when negative
    virtual void keyPressed(int /*key*/) {}
    virtual void keyReleased(int /*key*/) {}
    virtual void focusGained() {}
    virtual void focusLost() {} // not to a menu, which gives it back

    // The host has closed its window, or somebody that of the full screen, which the pane then has to leave.
    virtual void closeAsked() {}

    // After any of these, and when the pane has become visible or has another size than its picture: what it
    // shows may have to follow.
    virtual void paneUsed() {}
};

// How the points of the screen, those of the pane and the pixels of its picture belong together.
struct PanePlace {
    PixelPoint origin; // on the screen, when the pointer was last in the pane
    PictureSize size;  // in pixels, of which a fine screen has several for a point; never less than 1 x 1
    float pixelRatio = 1;
};

class Pane {
public:
    // The host's window may be gone before. Safe inside a call to the listener.
    virtual ~Pane() = default;

    // Null when nobody wants to know. What a listener throws goes to the trace, and belongs to whoever has
    // set the listener.
    virtual void setListener(PaneListener* listener) = 0;

    // Hidden at first.
    virtual void setVisible(bool visible) = 0;
    // Not while the window is minimised either, or hidden by the host.
    virtual bool isVisible() const = 0;

    // Covers the screen that the host's window is on, or goes back into that window. The keys go along.
    virtual void setFullScreen(bool fullScreen) = 0;
    virtual bool isFullScreen() const = 0;

    // Brings the keys here.
    virtual void setFocus() = 0;

    virtual PanePlace getPlace() const = 0;

    // Where in the pane a point of the screen is. Nothing where the user sees another window, or another part
    // of the host's.
    virtual std::optional<PixelPoint> findPoint(PixelPoint onScreen) const = 0;

    // What it shows from now on, pixel by pixel. It is painted later, and again whenever the desktop wants
    // it, but only while the event loop runs: until then the owner may draw into it, and then shows it anew.
    virtual void showPicture(std::shared_ptr<const Picture24> picture) = 0;

    // Paints at once, for somebody who keeps the event loop from running.
    virtual void paintNow() = 0;

    // The colour of what the picture leaves free, while it is missing or the size changes.
    virtual void setBackground(Color24 color) = 0;

    // What lies on top of the picture from now on, in the pane's coordinates.
    virtual void setFigures(std::vector<Figure> figures) = 0;

    virtual void setCursor(Cursor cursor) = 0;

    // A text beside the pointer, wherever that is now. An empty one takes it away.
    virtual void setTooltip(const Str& text) = 0;
};

// Null when the desktop knows no such window, which the trace is told. `hostWindow` is its native id; see the
// C interface.
std::unique_ptr<Pane> openPane(void* hostWindow);

} // namespace qorin
