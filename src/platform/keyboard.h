// Between Qt's keys and the numbers that hosts know them by; and which keys are held, since Qt tells the
// modifiers only.
#pragma once

#include <bitset>

class QKeyEvent;

namespace qorin {

// The same number whether or not Shift is held, so that a key that goes down also comes up. 0 for keys that
// hosts have no number for.
int keyNumber(const QKeyEvent& event);

// The keys that went down in a pane and did not come up again; the panes keep it.
using HeldKeys = std::bitset<256>;
HeldKeys& heldKeys();

} // namespace qorin
