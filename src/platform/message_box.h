// Boxes that tell the user something, or ask, and return when they are closed.
//
// The host's event loop runs meanwhile: hosts call, scripts run and players end. Whoever opens a box must
// look up again afterwards whatever it still needs.
#pragma once

#include "core/str.h"

#include <functional>

namespace qorin {

struct MessageBox {
    enum Kind { Info, Warning, Error, YesNo, YesNoCancel };
    Kind kind;
    Str title;
    Str text;
    bool canStopScript = false; // one more button, for a script that would keep the user from his work
    int closesAfter = 0;        // milliseconds, as if the user had closed it; 0 for never
};

// Cancel and StopScript are answers only where they are offered. Boxes that ask nothing answer No.
enum class Answer { Yes, No, Cancel, StopScript };

// The box stays above the host's window, which takes no input meanwhile: hidden behind it, it would make the
// host seem to hang. `hostWindow` is the window's native id; where there is none, the box stands alone.
Answer showMessageBox(const MessageBox& message, void* hostWindow);

// Closes what stands above the window, boxes, file dialogs and menus, as the user would: nobody is there any
// more who wants the answer.
void closeDialogs(void* hostWindow);

// Tests have nobody who clicks: they put a function in place that answers instead. An empty one stands for
// the real boxes. Answers what was in place.
using MessageBoxAnswerer = std::function<Answer(const MessageBox&)>;
MessageBoxAnswerer replaceMessageBoxes(MessageBoxAnswerer answerer);

} // namespace qorin
