// Boxes that tell the user something, or ask, and return when they are closed.
//
// The host's event loop runs meanwhile: hosts call, scripts run and players end. Whoever opens a box must
// look up again afterwards whatever it still needs.
#pragma once

#include "core/str.h"

#include <functional>

namespace qorin {

void showInfoBox(std::string_view title, std::string_view text);
void showWarningBox(std::string_view title, std::string_view text);
void showErrorBox(std::string_view title, std::string_view text);

enum class Answer { Yes, No, Cancel };

// Cancel is an answer only where it is offered.
Answer askYesNo(std::string_view title, std::string_view text, bool withCancel);

// Tests have nobody who clicks: they put a function in place that answers instead. An empty one stands for
// the real boxes. Answers what was in place.
struct MessageBox {
    enum Kind { Info, Warning, Error, YesNo, YesNoCancel };
    Kind kind;
    Str title;
    Str text;
};
using MessageBoxAnswerer = std::function<Answer(const MessageBox&)>;
MessageBoxAnswerer replaceMessageBoxes(MessageBoxAnswerer answerer);

} // namespace qorin
