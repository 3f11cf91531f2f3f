// What the mouse pointer looks like. Its place is told by the input devices.
#pragma once

namespace qorin {

// Over a pane; see Pane::setCursor.
enum class Cursor { Arrow, Hand, Cross, Invisible };

// Hides the pointer everywhere, for a drag that leaves it where it is and only counts its steps; or shows it
// again. This does not count its calls: the last one holds.
void showCursor(bool show);

// The pointer while the user carries something from one window to another: a pointing hand where that can be
// dropped, and an open one elsewhere.
enum class DropCursor { None, Possible, Impossible };
void showDropCursor(DropCursor cursor);

// Tells the user to wait, for as long as it lives. Several may live at once. Does nothing without a desktop.
class AutoWaitCursor {
public:
    AutoWaitCursor();
    ~AutoWaitCursor();
    AutoWaitCursor(const AutoWaitCursor&) = delete;
    AutoWaitCursor& operator=(const AutoWaitCursor&) = delete;
};

// While a message box or a menu is open, the user needs an ordinary pointer, whatever work or drag it has
// interrupted.
class DialogCursor {
public:
    DialogCursor();
    ~DialogCursor();
    DialogCursor(const DialogCursor&) = delete;
    DialogCursor& operator=(const DialogCursor&) = delete;
};

} // namespace qorin
